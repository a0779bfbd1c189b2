// Where data is stored, and the commands that clear it.

#include "core/navigate/clear_memory.h"
#include "core/store/memory_file.h"
#include "jobs/logging/job_store.h"
#include "mapstore/container/map_catalog.h"
#include "platform/files/names.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "setup/language_screen.h"
#include "setup/receiver_mode_screen.h"
#include "setup/setup_pages.h"
#include "shell/contrast.h"
#include "shell/save_stores.h"
#include "surveydata/control_points.h"
#include "surveydata/present_site.h"
#include "surveydata/site_descriptions.h"

namespace plotvista {
namespace {

/// So much of its name tells one detail map from another.
constexpr std::size_t kMapStemLength = 8;

/// A job also counts before anything is logged: its features go where it was opened.
bool IsJobOrSurveyOpen() {
  return (JobStore::Exists() && JobStore::Instance().IsJobOpen()) || TheShell().Queries().isSurveyOpen();
}

/// A job or a survey can be ended, but in the mode "Post-processing" the recorder runs without either.
std::string DescribeHowToStopLogging() {
  std::string text(Text(TextId::CannotChangeStorage));
  if (!IsJobOrSurveyOpen()) text.append("$").append(Text(TextId::ChooseOtherReceiverMode));
  return text;
}

void UseStorage(int choice) {
  const auto volume = static_cast<DataVolume>(choice);
  if (volume == ReadSettings(setting::DataVolume)) return;
  if (IsJobOrSurveyOpen() || TheRawDataRecorder().IsRecording()) return ShowError(DescribeHowToStopLogging());
  if (volume == DataVolume::Card && !IsVolumePresent(Volume::Card)) return ShowError(TextId::NoSdCard);
  WriteSettings(setting::DataVolume, volume);
  // A full volume has ended what records without a survey or a job.
  const bool records = ReadSettings(setting::ReceiverMode) == ReceiverMode::PostProcessing || TheBaseOutput().Mark();
  if (records) TheRawDataRecorder().StartWithNextEpoch();
  const bool toCard = volume == DataVolume::Card;
  if (toCard && !IsVolumeWritable(Volume::Card)) {  // It can be chosen all the same, for the jobs on it.
    return ShowMessage(FormatPattern("%s$%s", {Text(TextId::CardWriteProtected), Text(TextId::LoggingToInternal)}),
                       TextId::Storage);
  }
  ShowMessage(toCard ? TextId::LoggingToCard : TextId::LoggingToInternal, TextId::Storage);
}

void ResetSettings() {
  // They go by the settings for their storage, their intervals and their antenna.
  if (IsJobOrSurveyOpen() || TheBaseOutput().IsRunning()) return ShowError(TextId::CannotChangeStorage);
  const std::string detailMap = ReadSettings(setting::DetailMapName);
  const int detailVolume = ReadSettings(setting::DetailMapVolume);
  const int utcOffset = ReadSettings(setting::LocalUtcOffset);  // The device's, not a choice of the user's.
  std::vector<std::pair<Setting<bool>, bool>> kept;
  for (const Setting<bool>& flag : {setting::PositionInitFlag, setting::StartedFlag, setting::ResetKeptFlag}) {
    kept.emplace_back(flag, ReadSettings(flag));
  }
  const std::string nextSite = ReturnToSurveySite();
  ResetSettingsToFactory();
  WriteSettings(setting::PointName, nextSite);  // The sites before it are in the files.
  for (const auto& [flag, value] : kept) WriteSettings(flag, value);
  WriteSettings(setting::LocalUtcOffset, utcOffset);

  // With one detail map at most, a start would only fall back to the one that is open.
  const bool otherMap = CompareFoldedN(detailMap, ReadSettings(setting::DetailMapName), kMapStemLength) != 0 ||
                        detailVolume != ReadSettings(setting::DetailMapVolume);
  const bool needsRestart = otherMap && MapCatalogs::Instance().DetailMaps().Entries().size() > 1;
  if (needsRestart && SaveMemoryFile()) return RestartWithoutStartUpScreens();
  ApplyLanguageSetting();
  ApplyDisplayContrast();
  ApplyMapSettings();
  ApplyNmeaSettings();
  SwitchReceiverMode();
}

void ForgetControlPoints() { Succeeded(ClearControlPoints()); }
void ForgetSiteDescriptions() { Succeeded(ClearSiteDescriptions()); }

void ClearEverything() {
  TheShell().AskToEnd([] { ClearMemoryAndRestart([] { RequestExit(ExitKind::Restart); }); });
}

struct ClearCommand {
  TextId name;
  TextId question;
  void (*clear)();
};

constexpr ClearCommand kClearCommands[] = {
    {TextId::ClearTrackHistory, TextId::AskClearTrack, ClearTrackLogAndRedraw},
    {TextId::ClearWptsRoutes, TextId::AskClearWaypointsAndRoutes, ClearAllWaypointsAndRoutes},
    {TextId::Routes, TextId::AskClearRoutes, ClearAllRoutes},
    {TextId::ControlPoints, TextId::AskClearControlPoints, ForgetControlPoints},
    {TextId::SiteDescriptions, TextId::AskClearSiteDescriptions, ForgetSiteDescriptions},
    {TextId::ResetDefault, TextId::AskResetToDefault, ResetSettings},
    {TextId::All, TextId::AskClearAllMemory, ClearEverything},
};

}  // namespace

void ChooseStorage() {
  TheDesktop().Add<ChoiceList>(TextId::Storage, InOrder({TextId::InternalMemory, TextId::SdCard}),
                               static_cast<int>(ReadSettings(setting::DataVolume)), UseStorage);
}

void OpenClearMemoryMenu() {
  FormScreen& form = OpenForm(TextId::ClearMenu);
  for (const ClearCommand& command : kClearCommands) {
    form.AddAction(command.name, [&command] {
      if (!AskQuestion(command.question, TextId::Warning)) return;
      command.clear();
      SaveStoresOrWarn();  // What was cleared would be back after a kill.
    });
  }
}

}  // namespace plotvista
