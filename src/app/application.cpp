#include "app/application.h"

#include "base/code_page.h"
#include "core/alarms/alarms.h"
#include "core/navigate/clear_memory.h"
#include "jobs/register_jobs.h"
#include "jobs/screens/job_choice_screens.h"
#include "kit/system_message.h"
#include "mapview/screens/map_page.h"
#include "navscreens/pages/register_pages.h"
#include "navscreens/register_waypoints_and_routes.h"
#include "platform/failure_log.h"
#include "platform/process.h"
#include "platform/time/device_clock.h"
#include "platform/time/sleep_watch.h"
#include "receiver/ports/corrections_configuration.h"
#include "search/register_search.h"
#include "setup/language_screen.h"
#include "setup/receiver_mode_screen.h"
#include "setup/register_setup.h"
#include "shell/menu/sibling_program.h"
#include "shell/startup/start_up_screens.h"
#include "survey/next_site.h"
#include "survey/register_survey.h"
#include "surveydata/present_site.h"

namespace plotvista {
namespace {

bool FailStart(std::string_view reason) {
  ShowSystemMessage(reason, Text(TextId::Error));
  return false;
}

bool FailStart(std::string_view what, const Failure& cause) {
  return FailStart(std::string(what) + '$' + Utf8ToWindows1252(cause.message));
}

/// For this run only: what is saved stays the user's choice.
void OverrideSettingsForNoScreen() {
  OverrideSetting(setting::RasterMapName, "");
  OverrideSetting(setting::CurrentPage, PageId::SatelliteStatus);
  OverrideSetting(setting::NmeaOutputOn, false);
}

/// The built-in one stands in for another whose card is out.
Result<void> FindBaseMap() {
  const std::string name = ReadSettings(setting::BaseMapName);
  if (OpenFileOnVolume(name, Volume::CardOrInternal) || OpenFileOnVolume(name, Volume::Internal)) return {};
  const Result<File> builtIn = OpenFileOnVolume(kDefaultBaseMapName, Volume::Internal);
  return builtIn ? Result<void>() : builtIn.Error();
}

/// A new device folder gets the one that was installed with the program.
Result<void> BringInstalledBaseMap() {
  const Folder installed(InstalledMapsFolder());
  const Folder& internal = VolumeFolder(Volume::Internal);
  if (FindBaseMap() || internal.Has(kDefaultBaseMapName) || !installed.Has(kDefaultBaseMapName)) return {};
  return installed.CopyTo(kDefaultBaseMapName, internal);
}

/// After a kill while the simulator ran, its route would pass for the user's.
void ForgetKilledSimulation() {
  if (HasSimulatorRoute()) RemoveSimulatorRoute();
}

std::vector<MapGroupName> LoadedMapGroups() {
  std::vector<MapGroupName> groups;
  if (!MapWorld::Exists()) return groups;
  for (const MapInfo& map : MapWorld::Instance().Set().maps) groups.push_back({map.name, map.version});
  return groups;
}

HostLink::Surroundings HostSurroundings() {
  return {.requestExit = [] { RequestExit(); },
          .requestRestart = RestartWithoutStartUpScreens,
          .mapGroups = LoadedMapGroups};
}

}  // namespace

Application::Application(Display& display, const Clock& clock, CommandLine commandLine, PositioningPace pace)
    : commandLine_(std::move(commandLine)),
      pace_(pace),
      hostLink_(HostSurroundings()),
      desktop_(display),
      timer_(clock) {
  RegisterFeatures();
}

void Application::RegisterFeatures() {
  shell_.Queries().copyrightLines = [this] {
    return mapView_ ? mapView_->World().Set().mapDataNotices : std::vector<std::string>();
  };
  RegisterDgpsConfiguration(
      shell_, [] { ReceiverLink::Instance().ReleaseDataPorts(); }, [] { ReceiverLink::Instance().OpenDataPorts(); });
  if (!commandLine_.noScreenFlag) RegisterMapPage(shell_);
  RegisterNavigationPages(shell_);
  RegisterWaypointsAndRoutes(shell_);
  RegisterSearch(shell_);
  RegisterJobs(shell_, mapPlugins_);
  RegisterSetup(shell_);
  RegisterSurvey(shell_);
}

Application::Outcome Application::Run() {
  LoadCustomLanguage();
  if (!StartStores() || !OpenMapSet()) return Outcome::StartFailed;
  CreatePositioning();
  StartReceiverMode();
  ReopenJob();
  positioning_->Start();
  ShowFirstScreen();

  desktop_.SetWakeWork([this] { StartAfresh(); });
  desktop_.SetPeriodicWork([this] {
    timer_.Run();
    WatchFiles();
    WatchPorts();
    WatchBaseStation();
  });
  desktop_.SetCloseWork([] { TheShell().Run(CommandId::Exit); });
  desktop_.Execute();

  positioning_->Stop();
  CloseScreens();
  const bool jobStored = CloseJob();
  if (!StopApplication() || !jobStored) return Outcome::SaveFailed;
  return shell_.IsRestartRequested() ? Outcome::Restart : Outcome::Ended;
}

void Application::LoadCustomLanguage() {
  texts_.LoadCustomStrings();
  if (const Result<void> loaded = LoadCustomFonts(); !loaded) ReportFailure(loaded.Error());
}

bool Application::StartStores() {
  const Result<bool> found = StartDataStores(ApplyLanguageSetting);
  if (!found) return FailStart(FormatText(TextId::CannotOpenFile, kMemoryFileName), found.Error());
  if (!*found) SetInitialMapZoom();
  if (commandLine_.noScreenFlag) OverrideSettingsForNoScreen();
  ResetTripComputer();
  ForgetKilledSimulation();
  WriteSettings(setting::LocalUtcOffset, GetLocalUtcOffsetSeconds());
  WriteSettings(setting::StartedFlag, true);
  return true;
}

bool Application::OpenMapSet() {
  const Result<void> brought = commandLine_.noScreenFlag ? Result<void>() : BringInstalledBaseMap();
  if (!brought) return FailStart(Text(TextId::CannotCopyToInternal), brought.Error());
  mapStore_.catalogs.ListDetailMaps();
  mapStore_.catalogs.ListBaseMaps();
  if (commandLine_.noScreenFlag) return true;
  const Result<void> found = FindBaseMap();
  if (!found) return FailStart(Text(TextId::BasemapNotFound), found.Error());
  if (!OpenMapContainers()) return FailStart(Text(TextId::BasemapCorrupted));

  Result<std::unique_ptr<MapView>> mapView = OpenMapView();
  if (!mapView && FallBackOnBuiltInBaseMap()) mapView = OpenMapView();
  if (!mapView) return FailStart(Text(TextId::BasemapCorrupted), mapView.Error());
  mapView_ = std::move(*mapView);
  if (const Result<void> raster = OpenRasterMapFromSettings(); !raster) ReportFailure(raster.Error());
  return true;
}

void Application::CreatePositioning() {
  wasNmeaOutputOn_ = ReadSettings(setting::NmeaOutputOn);
  using enum RawDataRecorder::AntennaNote;
  positioning_.emplace(Positioning::Setup{.host = hostLink_,
                                          .onFix = [this] { jobs_.LogFix(); },
                                          .commandLinePort = commandLine_.gpsPortName,
                                          .antennaNote = commandLine_.noScreenFlag ? LeftToHost : FromSettings,
                                          .pace = pace_});
}

/// Without a screen, the host says what is recorded, and corrections are always used.
void Application::StartReceiverMode() {
  if (commandLine_.noScreenFlag) return SetStatus(Status::SurveyModeFlag);
  RestoreSurveySite();
  ApplyReceiverMode();
}

/// The one that was open, or had been chosen, when the program restarted for another map.
void Application::ReopenJob() {
  const std::string fileName = ReadSettings(setting::JobToReopen);
  if (fileName.empty()) return;
  WriteSettings(setting::JobToReopen, "");
  if (const Result<void> saved = SaveMemoryFile(); !saved) ReportFailure(saved.Error());  // For a start after a kill
  if (jobs_.OpenJob(fileName, GetChosenVolume()) != JobOutcome::Opened) {
    return desktop_.Post([fileName] { ShowError(FormatText(TextId::CannotOpenFile, fileName)); });
  }
  desktop_.Post([] {  // They may have to ask, on top of the first page.
    AskForJobMode();
    TakeJobWaypoints();
  });
}

void Application::StartAfresh() {
  const bool surveyed = LeaveSurveyedPlace();
  const bool logged = jobs_.IsJobOpen() && jobs_.Job()->logger.InterruptLogging(SleepWatch::Instance().TimeSlept());
  // The mode that always records goes on in another file, but the time between is lost.
  const bool recorded =
      ReadSettings(setting::ReceiverMode) == ReceiverMode::PostProcessing && TheRawDataRecorder().FileName();
  positioning_->StartAfresh();
  timer_.GiveReceiverTime();
  if (surveyed || logged || recorded) RaiseSleptAlarm();
}

void Application::WatchFiles() {
  if (mapView_ && mapStore_.containers.Recover()) mapView_->ReadMapsAgain();
  rasterMap_.Recover();
  jobs_.KeepRecording();
  if (!shell_.HasOpenedPage()) return;
  if (const std::optional<std::string> file = unreadableFiles_.TakeUntold()) {
    desktop_.Post([file] { ShowError(FormatText(TextId::CannotOpenFile, *file)); });
  }
}

void Application::WatchPorts() {
  if (!shell_.HasOpenedPage()) return;
  // Asked each time, since that also tries the port, which else happens only when there is something to send.
  const bool lacksNmeaPort =
      wasNmeaOutputOn_ && (!ReadSettings(setting::NmeaOutputOn) || TheNmeaOutput().IsWaitingForPort());
  // Other data ports are only served, and on most machines some of them cannot be.
  const auto isWanted = [lacksNmeaPort](std::string_view port) {
    const bool takesNmea = lacksNmeaPort && port == ReadSettings(setting::NmeaPortName);
    const bool bringsCorrections = HasStatus(Status::SurveyModeFlag) && ReadCorrectionsConfiguration().Selects(port);
    return takesNmea || bringsCorrections || port == kReceiverPortName;
  };
  if (const std::optional<std::string> port = refusedPorts_.TakeUntold(isWanted)) {
    desktop_.Post([this, port] {
      ShowError(TextId::CannotOpenComPort, refusedPorts_.RefusalOf(*port),
                [this, port] { return !refusedPorts_.IsRefused(*port); });
    });
  }
}

/// While all that they use is still there, and before the stores that they may change are saved.
void Application::CloseScreens() { desktop_.DestroyWindows(); }

/// The features being logged are ended, and so kept.
bool Application::CloseJob() {
  if (!jobs_.IsJobOpen()) return true;
  const std::string fileName = jobs_.Job()->file.name;
  if (jobs_.CloseJob()) return true;
  ReportFailure({"cannot store the last features in " + fileName});
  return false;
}

bool Application::StopApplication() {
  FinishTrackRecording();
  if (HasStatus(Status::SimulatorRunning)) {
    StopSimulator();
    ClearTrackLogAndRedraw();
  }
  // The memory has been cleared, but the survey's files still hold their sites.
  if (!IsDataStoreValid()) KeepSite(kUnsavedSite, {ReturnToSurveySite()});
  const Result<void> saved = SaveMemoryFile();
  if (!saved) ReportFailure(saved.Error());
  return static_cast<bool>(saved);
}

}  // namespace plotvista
