// Surveys to which things happen, more than once in a run. What the screen says is held against the files.

#include <gmock/gmock.h>

#include <set>

#include "forms/form_screen.h"
#include "jobs/screens/feature_logging_screen.h"
#include "navscreens/pages/sat_status_page.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "survey/survey_fields.h"
#include "surveydata/control_points.h"
#include "surveydata/site_id.h"
#include "tests/scenario/surveyor.h"
#include "tests/support/core/test_core.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/receiver/test_positioning.h"
#include "tests/support/storage/sync_watch.h"
#include "tests/support/storage/write_watch.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

sky::Station Base() {
  sky::Station station;
  station.track = sky::StandAt(sky::Horizon(kMark).Offset({30, -40, 3}));
  station.seed = 2;
  return station;
}

class SurveyMishaps : public Surveyor {
 protected:
  /// Acknowledges it, and any others that come before it.
  bool WaitForAlarm(std::string_view text, std::chrono::seconds limit) {
    bool heard = false;
    return RunUntil(
        [&] {
          heard |= Screen().Shows(text);
          AcknowledgeAlarms();
          return heard;
        },
        limit);
  }

  bool IsLogging() { return Screen().Shows("Logging..."); }

  /// On the known point "PIL1", and then along a line.
  void InitialiseAndSetOff() {
    Choose({"Survey Settings", "Known Point", "PIL1"});
    Screen().Press(Key::Escape);
    Choose({"Initialize"});
    RunFor(7s);
    Choose({"Log"});
    RunFor(5s);
  }

  std::vector<std::filesystem::path> FilesOf(char kind) const { return FilesIn(PathOf(""), kind); }

  /// On both volumes, and on a card that is out.
  std::vector<std::filesystem::path> AllFilesOf(char kind) const { return FilesIn(Root(), kind); }

  static std::vector<std::filesystem::path> FilesIn(const std::filesystem::path& folder, char kind) {
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
      const std::string name = entry.path().filename();
      if (name.size() == 12 && name[0] == kind && name.ends_with(".360")) files.push_back(entry.path());
    }
    std::ranges::sort(files, {}, &std::filesystem::path::filename);
    return files;
  }

  /// A part of a raw-data file, from one site's note to the next.
  struct Stretch {
    std::string site;
    bool moving;
    int epochs = 0;
    std::vector<int> times{};  ///< of these, in milliseconds of the week
  };

  std::vector<Stretch> ReadStretches() const {
    std::vector<Stretch> stretches;
    for (const auto& path : AllFilesOf('R')) {
      const OfficeRawFile file = ReadRawFileInTheOffice(path, Ending::PerhapsCut);
      auto note = file.notes.begin();
      std::size_t epoch = 0;
      stretches.push_back({"", true});
      for (const char record : file.order) {
        if (record == 'M') stretches.back().times.push_back(file.epochs[epoch++].milliseconds);
        if (record != 'N') continue;
        if (const std::size_t at = note->find("%FTR="); at != note->npos) {
          stretches.push_back({note->substr(at + 7, 4), (*note)[at + 5] == '1'});
        }
        ++note;
      }
    }
    for (Stretch& stretch : stretches) stretch.epochs = static_cast<int>(stretch.times.size());
    return stretches;
  }
};

struct FullVolume : SurveyMishaps, testing::WithParamInterface<KindOfSurvey> {};

TEST_P(FullVolume, EndsTheLoggingAloudEachTime) {
  PlugInReceiver(Standing());
  StartIn(GetParam().mode);
  for (int time = 1; time <= 2; ++time) {
    SCOPED_TRACE(time);
    StartSurvey(GetParam().kind);
    if (!Screen().Shows("Obs. Range")) Screen().Press(Key::Survey);
    RunFor(5s);
    FillVolume(Volume::Internal, 3000);
    ASSERT_TRUE(WaitForAlarm(GetParam().alarm, 30s));
    const std::string range = Value("Obs. Range");
    RunFor(300s);
    EXPECT_FALSE(IsLogging());
    EXPECT_EQ(Value("Obs. Range"), range) << "counts what is not recorded";
    FillVolume(Volume::Internal, kPlenty);
    EndSurvey();
  }
}

INSTANTIATE_TEST_SUITE_P(, FullVolume,
                         testing::Values(KindOfSurvey{"Static", ReceiverMode::Navigation, "Static",
                                                      "OUT OF MEMORY! RECORDING STOPPED!"},
                                         KindOfSurvey{"StopAndGo", ReceiverMode::Navigation, "Stop-and-go",
                                                      "OUT OF MEMORY! RECORDING STOPPED!"},
                                         KindOfSurvey{"RealTimeKinematic", ReceiverMode::RealTime, "Kinematic",
                                                      "Out of data memory. Logging stopped"}),
                         [](const auto& test) { return test.param.name; });

struct SlowCard : SurveyMishaps {
  /// Some of its points wait for each other.
  void BeginLine() {
    WithStoredData([] { WriteSettings(setting::LogIntervalTime, 1); });
    PlugInReceiver(Standing());
    StartIn(ReceiverMode::RealTime);
    StartSurvey("Kinematic");
    fileName = TheVectorFile().FileName().value();
    writeWatch.emplace([this](const std::filesystem::path& file) {
      if (file.filename() == fileName) Advance(6500ms);
    });
    Screen().Press(Key::Survey);
    ASSERT_TRUE(RunUntil([] { return TheVectorFile().RecordCount() >= 20; }));
  }

  std::string fileName;
  std::optional<WriteWatch> writeWatch;
};

struct SlowFullCard : SlowCard, testing::WithParamInterface<bool> {};

TEST_P(SlowFullCard, KeepsThePointsOfALineForWhichItHasRoom) {
  const bool isFilledByOthers = GetParam();
  BeginLine();
  FillVolume(Volume::Internal, isFilledByOthers ? 5000 : 100'000);
  int counted = 0;
  const auto hasEnded = [&] {
    counted = std::max(counted, TheVectorFile().RecordCount());
    const bool isTold = Screen().Shows("Out of data memory. Logging stopped");
    AcknowledgeAlarms();
    return isTold;
  };
  EXPECT_TRUE(RunUntil(hasEnded, 10min));
  if (isFilledByOthers) counted = TheVectorFile().RecordCount();  // The rest has no place to go.
  EndSurvey();
  bool isToldWhy = false;
  for (; !Screen().Front<SatStatusPage>(); Screen().Press(Key::Escape)) {
    Screen().ExpectTidy("done-on-full-card");
    isToldWhy |= Screen().Shows("Not enough space");
    EXPECT_FALSE(Screen().Shows("General error"));
    EXPECT_EQ(Screen().Shows("Could Not be Saved"), Screen().Shows("the volume is full"));
  }
  EXPECT_EQ(isToldWhy, isFilledByOthers);
  EXPECT_EQ(std::ssize(ReadVectorFileInTheOffice(PathOf(fileName)).points), counted);
}

INSTANTIATE_TEST_SUITE_P(, SlowFullCard, testing::Bool(),
                         [](const auto& test) { return test.param ? "FilledByOthers" : "FilledByTheLine"; });

TEST_F(SlowCard, TellsWhenItFailsAfterItHadNoRoomForAllPoints) {
  BeginLine();
  FillVolume(Volume::Internal, 5000);
  ASSERT_TRUE(WaitForAlarm("Out of data memory. Logging stopped", 10min));
  RunFor(2s);
  AcknowledgeAlarms();
  FillVolume(Volume::Internal, kPlenty);
  const SyncWatch broken([this](const std::filesystem::path& file) {
    if (file.filename() == fileName) throw MediumFailure();
  });
  EndSurvey();
  Screen().ExpectTexts({"General error"});
}

TEST_F(SurveyMishaps, EachSurveyTellsThatSpaceRunsLow) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  FillVolume(Volume::Internal, 1'000'000);
  for (int survey = 1; survey <= 2; ++survey) {
    StartSurvey("Static");
    EXPECT_TRUE(WaitForAlarm("LOW DATA MEMORY!", 130s)) << survey;
    EndSurvey();
  }
}

TEST_F(SurveyMishaps, AStaticSiteCountsItsOwnDataAlone) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Static");
  RunFor(300s);
  FillVolume(Volume::Internal, 0);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  const std::string range = Value("Obs. Range");
  EXPECT_THAT(range, HasSubstr("km"));
  FillVolume(Volume::Internal, kPlenty);

  Screen().Press(Key::NextPage);
  NewJob("Post-processing");
  Screen().Press({Key::NextPage, Key::Survey});
  RunFor(10s);
  EXPECT_EQ(Value("Obs. Range"), range) << "counts the job's data";
  Screen().Press(Key::Survey);
  RunFor(10s);
  EXPECT_EQ(Value("Site ID"), "0002");
  EXPECT_THAT(Value("Obs. Range"), Not(HasSubstr("km")));
}

TEST_F(SurveyMishaps, ASurveyThatFindsNoRoomLeavesNoEmptyFile) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Static");
  FillVolume(Volume::Internal, 0);
  RunFor(3s);
  AcknowledgeAlarms();
  FillVolume(Volume::Internal, kPlenty);
  EndSurvey();
  EXPECT_THAT(FilesOf('R'), testing::IsEmpty());
}

TEST_F(SurveyMishaps, ASiteThatAFullVolumeRefusedIsNotThatOfTheNextFile) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Stop-and-go");
  RunFor(3s);
  FillVolume(Volume::Internal, 0);
  Screen().Press(Key::Survey);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  FillVolume(Volume::Internal, kPlenty);
  EndSurvey();

  StartSurvey("Stop-and-go");
  RunFor(10s);
  EndSurvey();
  for (const auto& [site, moving, epochs, times] : ReadStretches()) EXPECT_TRUE(moving) << site;
}

TEST_F(SurveyMishaps, ASiteLeftBeforeItsFileBeganIsNotThatOfLaterData) {
  const PseudoTerminal radio = PlugInDataPort("COM1:");
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::RealTime);
  StartSurvey("Kinematic");
  RunFor(3s);
  FillVolume(Volume::Internal, 0);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  FillVolume(Volume::Internal, kPlenty);
  std::filesystem::remove(FilesOf('R').front());  // It may have data from under way.
  Screen().Press(Key::Survey);
  EndSurvey();
  OpenFromMenu("Base Station");
  Choose({"Start"});
  RunFor(5s);
  Choose({"Stop"});
  AnswerYes();
  for (const auto& [site, moving, epochs, times] : ReadStretches()) EXPECT_TRUE(!moving || epochs == 0) << site;
}

TEST_F(SurveyMishaps, ASiteCancelledAtOnceHasNoData) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Stop-and-go");
  RunFor(3s);
  FillVolume(Volume::Internal, 0);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  FillVolume(Volume::Internal, kPlenty);
  Screen().Press(Key::Survey);
  Choose({"Cancel"});
  RunFor(5s);
  EndSurvey();
  for (const auto& [site, moving, epochs, times] : ReadStretches()) EXPECT_TRUE(moving || epochs == 0) << site;
}

TEST_F(SurveyMishaps, EachLossOfLockIsAnAlarmAlsoBetweenRecordedEpochs) {
  WithStoredData([] { WriteSettings(setting::RawDataInterval, 30); });
  sky::Station antenna = Standing();
  for (int prn = 1; prn <= 32; ++prn) {
    for (const auto at : {123s, 155s, 207s}) antenna.faults.slips.push_back({prn, at, 7, true});
  }
  PlugInReceiver(antenna);
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Stop-and-go");
  const auto expectAlarmAt = [this](std::chrono::seconds at) {
    ASSERT_TRUE(WaitForAlarm("Loss of lock.  Reinitialize", 150s));
    EXPECT_NEAR(ToSeconds(Time().Now() - at), 1, 2);
  };
  expectAlarmAt(123s);
  expectAlarmAt(155s);
  EndSurvey();
  StartSurvey("Stop-and-go");
  expectAlarmAt(207s);
}

TEST_F(SurveyMishaps, ALossOfLockOrOfTheFileTakesALineBackToItsKnownPoint) {
  WithStoredData([] {
    WriteSettings(setting::TimeOnSite, 5);
    WriteSettings(setting::SurveyOption, static_cast<int>(SurveyStart::KnownPoint));
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43.735, 7.42), 58}}));
  });
  sky::Station antenna = Standing();
  for (int prn = 1; prn <= 32; ++prn) antenna.faults.slips.push_back({prn, 200s, 7, true});
  PlugInReceiver(antenna);
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Kinematic");
  InitialiseAndSetOff();
  ASSERT_TRUE(WaitForAlarm("Loss of lock.  Reinitialize", 200s));
  Choose({"Pause"});
  InitialiseAndSetOff();
  Choose({"Pause", "Log"});
  FillVolume(Volume::Internal, 0);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  FillVolume(Volume::Internal, kPlenty);
  RunFor(1s);
  InitialiseAndSetOff();
}

struct Trouble {
  const char* name;
  int interval;
  std::function<void(Scenario&)> happen;
};

struct StopAndGo : SurveyMishaps, testing::WithParamInterface<Trouble> {};

TEST_P(StopAndGo, ASiteIsDoneWhenItsDataAreRecorded) {
  constexpr int kTimeOnSite = 15;
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  Screen().Press(Key::Survey);
  Choose({"Recording interval", std::to_string(GetParam().interval) + " sec"});
  Screen().Press(Key::Escape);
  StartSurvey("Stop-and-go");
  for (const std::string next : {"0002", "0003"}) {
    Screen().Press(Key::Survey);
    RunFor(3s);
    GetParam().happen(*this);
    ASSERT_TRUE(RunUntil(
        [&] {
          AcknowledgeAlarms();
          if (Value("Site ID") == next) return true;
          if (!IsLogging()) Screen().Press(Key::Survey);
          return false;
        },
        180s));
    EXPECT_FALSE(IsLogging());
  }
  EndSurvey();

  std::map<std::string, int> seconds;
  for (const auto& [site, moving, epochs, times] : ReadStretches()) seconds[site] += epochs * GetParam().interval;
  EXPECT_GE(seconds["0001"], kTimeOnSite);
  EXPECT_GE(seconds["0002"], kTimeOnSite);
}

void LoseTheReceiver(Scenario& unit) {
  unit.Receiver().Unplug();
  unit.RunFor(30s);
  unit.PlugInReceiver(Standing());
}

void FillTheVolumeForAWhile(Scenario& unit) {
  unit.FillVolume(Volume::Internal, 500);
  unit.RunFor(30s);
  unit.FillVolume(Volume::Internal, kPlenty);
}

INSTANTIATE_TEST_SUITE_P(, StopAndGo,
                         testing::Values(Trouble{"AtALongInterval", 30, [](Scenario&) {}},
                                         Trouble{"WithoutAReceiver", 1, LoseTheReceiver},
                                         Trouble{"OnAFullVolume", 1, FillTheVolumeForAWhile}),
                         [](const auto& test) { return test.param.name; });

TEST_F(SurveyMishaps, ASiteThatIsDoneOutlastsAPowerCut) {
  const TempFolder medium;
  const SyncWatch watch([&](const std::filesystem::path& path) {
    if (path.extension() != ".360") return;
    std::filesystem::copy_file(path, medium / "secured", std::filesystem::copy_options::overwrite_existing);
  });
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Stop-and-go");
  Screen().Press(Key::Survey);
  ASSERT_TRUE(WaitForText("0002", 60s));
  ASSERT_TRUE(std::filesystem::exists(medium / "secured"));
  EXPECT_GE(ReadRawFileInTheOffice(medium / "secured").epochs.size(), 15u);
}

TEST_F(SurveyMishaps, ATypedAntennaHeightOutlastsAPowerCut) {
  constexpr auto kReplace = std::filesystem::copy_options::overwrite_existing;
  const std::filesystem::path settings = PathOf("MEMORY.DAT");
  const TempFolder medium;
  // The new file has its name there once the folder is secured.
  const SyncWatch watch([&](const std::filesystem::path& path) {
    if (!std::filesystem::equivalent(path, settings.parent_path())) return;
    std::filesystem::copy_file(settings, medium / "secured", kReplace);
  });
  StartAtPage();
  Screen().Press(Key::Survey);
  Enter("Antenna Height", {"01931"});
  std::filesystem::copy_file(medium / "secured", settings, kReplace);
  Kill();
  StartAtPage();
  Screen().Press(Key::Survey);
  EXPECT_EQ(Value("Antenna Height"), "1.931m");
}

TEST_F(SurveyMishaps, TheRawFileNamesTheReceiverAndTheAntennaOfEachSite) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::PostProcessing);
  RunFor(5s);
  Screen().Press(Key::Survey);
  Enter("Receiver ID", {"ABCD"});
  Choose({"Antenna", "Antenna Type", "Null Antenna"});
  Screen().Press(Key::Escape, 2);
  RunFor(5s);
  StartSurvey("Stop-and-go");
  RunFor(2s);
  const std::string name = Value("File Name");
  Screen().Press(Key::Survey);
  ASSERT_TRUE(WaitForText("0002", 30s));
  Choose({"Survey Settings", "Antenna", "Antenna Type", "Qantrel3 External"});
  Screen().Press(Key::Escape, 2);
  RunFor(2s);
  Screen().Press(Key::Survey);
  ASSERT_TRUE(WaitForText("0003", 30s));
  EndSurvey();

  EXPECT_THAT(name, testing::StartsWith("RABCD"));
  const OfficeRawFile file = ReadRawFileInTheOffice(PathOf(name));
  EXPECT_EQ(file.receiverId, "ABCD");
  std::vector<std::string> story;
  for (const std::string& note : file.notes) {
    const std::string line = note.substr(note.find('%'));
    if (!line.starts_with("%FTR=1")) story.push_back(line.substr(0, line.find_first_of("\r")));
  }
  EXPECT_THAT(story, ElementsAre("%ANI=ADVNULLANTENNA", "%FTR=0,0001,", "%ANI=QANTREL3-EXT", "%FTR=0,0002,"));
}

TEST_F(SurveyMishaps, AHeightTypedBeforeASitesFirstEpochIsNotThatSites) {
  WithStoredData([] {
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43.735, 7.42), 58}}));
  });
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::PostProcessing);
  Screen().Press(Key::Survey);
  Enter("Receiver ID", {"ABCD"});
  Enter("Antenna Height", {"2"});
  Choose({"Height Type", "Vertical", "Recording interval", "30 sec", "Survey mode", "Static"});
  ASSERT_TRUE(RunUntil([this] { return std::fmod(EpochTime().seconds, 30) == 1; }));
  Choose({"Start"});
  RunFor(2s);
  OpenFromMenu("Initialize RTK");
  Choose({"Known Point", "PIL1"});
  Enter("Antenna Height", {"3.5"});
  Screen().Press(Key::Escape, 2);
  RunFor(40s);
  const std::string name = Value("File Name");
  EXPECT_EQ(Value("Antenna Height"), "2.000m");
  EndSurvey();
  EXPECT_THAT(ReadRawFileInTheOffice(PathOf(name)).notes, testing::Contains(HasSubstr(",002.000,,")));
}

TEST_F(SurveyMishaps, ChangingTheReceiverModeAsksBeforeItEndsAPostProcessingJob) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  NewJob("Post-processing");
  Choose({"Str Light"});
  const auto chooseRealTime = [this] {
    Screen().Press(Key::NextPage);
    OpenFromMenu("Receiver Mode");
    Choose({"Receiver Mode", "Real-time"});
  };
  RunFor(5s);
  chooseRealTime();
  Screen().ExpectTexts({"Close Job?"});
  Screen().ExpectTidy("mode-change-with-job");
  Screen().Press(Key::Enter);
  EXPECT_EQ(ReadSettings(setting::ReceiverMode), ReceiverMode::Navigation);
  Screen().Press(Key::Escape);
  RunFor(30s);
  EXPECT_TRUE(JobStore::Instance().Job()->logger.IsLogging());
  const double end = EpochTime().seconds;
  chooseRealTime();
  AnswerYes();
  EXPECT_EQ(ReadSettings(setting::ReceiverMode), ReceiverMode::RealTime);
  EXPECT_FALSE(JobStore::Instance().IsJobOpen());

  const std::vector<OfficeEpoch> epochs = ReadRawFileInTheOffice(FilesOf('R').front()).epochs;
  EXPECT_GE(epochs.size(), 35u);
  EXPECT_EQ(epochs.back().milliseconds, end * 1000) << "data were logged that have no raw data";
}

TEST_F(SurveyMishaps, AFeatureOfAPostProcessingJobIsDoneWhenItHasRawData) {
  WithStoredData([] { WriteSettings(setting::RawDataInterval, 10); });
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  NewJob("Post-processing");
  for (int light = 0; light < 3; ++light) {
    Choose({"Str Light"});
    ASSERT_TRUE(RunUntil([this] { return IsLogging(); }, 15s));
    RunFor(1s);
    PressDone();
  }
  Choose({"Str Light"});
  RunFor(2s);
  for (const bool repeats : {false, true}) {
    Screen().ExpectTexts({"Str Light", "Please wait..."});
    Screen().ExpectTidy("no-raw-data-yet");
    repeats ? OpenFromMenu("Repeat Feature") : PressDone();
    Screen().ExpectTexts({"Attention", "Please wait"});
    Screen().ExpectTidy("done-without-raw-data");
    Screen().Press(Key::Enter);
  }
  Exit();

  const std::vector<OfficeEpoch> epochs = ReadRawFileInTheOffice(FilesOf('R').at(0)).epochs;
  const std::vector<OfficeFeature> lights = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
  ASSERT_EQ(lights.size(), 4u);
  for (int light = 0; light < 3; ++light) {
    const std::vector<OfficeFeature::Fix>& fixes = lights[light].fixes;
    EXPECT_TRUE(std::ranges::any_of(epochs, [&fixes](const OfficeEpoch& epoch) {
      return epoch.milliseconds >= fixes.front().seconds * 1000 && epoch.milliseconds <= fixes.back().seconds * 1000;
    })) << light;
  }
}

TEST_F(SurveyMishaps, AFeatureWithoutRawDataIsEndedOnlyWithConsent) {
  const struct {
    const char* name;
    std::function<void()> run;
  } ways[] = {
      {"another job", [this] { OpenFromMenu("New Job"); }},
      {"a job of old", [this] { OpenFromMenu("Open Job"); }},
      {"another feature",
       [this] { Screen().Do([] { EditFeature(TheOpenJob().container.features.Entries()[0].id); }); }},
      {"the window", [this] { Screen().CloseWindow(); }},
      {"the mode",
       [this] {
         OpenFromMenu("Receiver Mode");
         Choose({"Receiver Mode", "Real-time"});
       }},
      {"the map",
       [this] {
         OpenFromMenu("Setup");
         Choose({"Select Map", "Detail Map", "Detail Map Off"});
       }},
      {"no job", [this] { OpenFromMenu("Close Job"); }},
  };
  InstallBuiltMap(ContainerSlot::Detail);
  WithStoredData([] { WriteSettings(setting::RawDataInterval, 30); });
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  NewJob("Post-processing");
  Choose({"Str Light"});
  RunFor(35s);
  PressDone();
  Choose({"Str Light"});
  RunFor(2s);
  Receiver().Unplug();  // Nobody has to wait for ever.
  Screen().Press(Key::NextPage);
  for (const auto& way : ways) {
    SCOPED_TRACE(way.name);
    way.run();
    Screen().ExpectTexts({"No raw data yet.", "Str Light?"});
    Screen().ExpectTidy("end-without-raw-data");
    Screen().Press(Key::Enter);
    ASSERT_TRUE(IsRunning() && JobStore::Instance().IsJobOpen() && TheOpenJob().logger.IsLogging());
    while (Screen().Front<FormScreen>()) Screen().Press(Key::Escape);
  }
  OpenFromMenu("Close Job");
  AnswerYes();
  EXPECT_FALSE(JobStore::Instance().IsJobOpen());
}

TEST_F(SurveyMishaps, APostProcessingJobSoundsTheAlarmsOfItsData) {
  RecordOnCard();
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  NewJob("Post-processing");
  Choose({"Str Light"});
  for (const bool afterSurvey : {false, true}) {
    SCOPED_TRACE(afterSurvey);
    RunFor(20s);
    if (afterSurvey) {
      Screen().Press(Key::NextPage);
      StartSurvey("Static");
      EndSurvey();
    }
    Receiver().Unplug();
    EXPECT_TRUE(WaitForAlarm("NOT ENOUGH SATELLITES", 30s));
    PlugInReceiver(Standing());
    ASSERT_TRUE(WaitForPosition());
  }

  RunFor(5s);
  RemoveCard();
  EXPECT_TRUE(WaitForAlarm("Data will be logged to internal memory", 10s));
  EXPECT_TRUE(JobStore::Instance().Job()->logger.IsLogging());
  for (const AlarmRecord& alarm : GetActiveAlarms()) EXPECT_NE(alarm.text, "Out of data memory. Logging stopped");
}

TEST_F(SurveyMishaps, ACardWithTooLittleRoomForTheRawDataIsNotCalledMissing) {
  InsertCard();
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::PostProcessing);
  RunFor(400s);
  FillVolume(Volume::Card, 150'000);
  WriteSettings(setting::DataVolume, DataVolume::Card);
  NewJob("Post-processing");
  Choose({"Str Light"});
  RunFor(5s);
  PressDone();
  Screen().Refresh();
  Screen().ExpectTexts({"Not enough space", "to internal memory"});
  Screen().ExpectTidy("card-without-room");
  EXPECT_EQ(ReadSettings(setting::DataVolume), DataVolume::Internal);
}

TEST_F(SurveyMishaps, APostProcessingJobRecordsAgainWithItsNextFeature) {
  const auto fillTheVolumeForAWhile = [this] {
    FillVolume(Volume::Internal, 0);
    ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
    FillVolume(Volume::Internal, kPlenty);
  };
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  NewJob("Post-processing");
  RunFor(5s);
  fillTheVolumeForAWhile();
  Choose({"Road"});
  RunFor(10s);
  Screen().TapText("Options");
  Choose({"Pause Road"});
  fillTheVolumeForAWhile();
  Screen().TapText("Options");
  Choose({"Resume Road"});
  RunFor(10s);
  Screen().TapText("Done");
  fillTheVolumeForAWhile();
  Screen().Press(Key::NextPage);
  OpenFromMenu("Repeat Feature");
  RunFor(10s);
  PressDone();
  Exit();
  ASSERT_EQ(FilesOf('R').size(), 4u);
  for (int i = 1; i < 4; ++i) EXPECT_GE(ReadRawFileInTheOffice(FilesOf('R')[i]).epochs.size(), 9u) << i;
}

TEST_F(SurveyMishaps, ARealTimeSurveyRecordsRawDataAgainWithItsNextPoint) {
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 10); });
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::RealTime);
  StartSurvey("Logging Point");
  RunFor(5s);
  FillVolume(Volume::Internal, 0);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  FillVolume(Volume::Internal, kPlenty);
  Screen().Press(Key::Survey);
  RunFor(12s);
  EndSurvey();
  const std::vector<Stretch> stretches = ReadStretches();
  const auto site = std::ranges::find(stretches, "0001", &Stretch::site);
  ASSERT_NE(site, stretches.end());
  EXPECT_GE(site->epochs, 10);
}

TEST_F(SurveyMishaps, ThePostProcessingModeGoesOnRecordingWhenAJobIsClosed) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::PostProcessing);
  NewJob("Post-processing");
  Choose({"Str Light"});
  RunFor(5s);
  PressDone();
  OpenFromMenu("Close Job");
  const double closed = EpochTime().seconds;
  RunFor(10s);
  Exit();
  const std::vector<std::filesystem::path> files = FilesOf('R');
  ASSERT_EQ(files.size(), 1u);
  EXPECT_GE(ReadRawFileInTheOffice(files[0]).epochs.back().milliseconds, (closed + 9) * 1000);
}

TEST_F(SurveyMishaps, ThePostProcessingModeGoesOnRecordingWhenItsCardIsPulled) {
  RecordOnCard();
  const PseudoTerminal radio = PlugInDataPort("COM1:");
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::PostProcessing);
  OpenFromMenu("Base Station");
  Choose({"Start"});
  RunFor(5s);
  RemoveCard();
  EXPECT_TRUE(WaitForAlarm("logged to internal memory", 10s));
  RunFor(10s);
  EXPECT_FALSE(Screen().Shows("Error Writing File"));
  Exit();
  ASSERT_EQ(FilesOf('R').size(), 1u);
  const OfficeRawFile file = ReadRawFileInTheOffice(FilesOf('R')[0]);
  EXPECT_GE(file.epochs.size(), 10u);
  EXPECT_THAT(file.notes, testing::Contains(HasSubstr("%FTR=0,0001,"))) << "where the base station stands";
}

TEST_F(SurveyMishaps, NoFileIsNamedLikeOneOnACardThatIsOut) {
  RecordOnCard();
  std::set<std::string> names;
  for (const bool out : {false, true}) {
    if (out) RemoveCard();
    PlugInReceiver(Standing());
    StartIn(ReceiverMode::PostProcessing);
    RunFor(5s);
    names.insert(TheRawDataRecorder().FileName().value());
    Kill();
    Advance(10min);
  }
  EXPECT_EQ(names.size(), 2u);
}

TEST_F(SurveyMishaps, ThePostProcessingModeIsChosenAgainOnceThereIsRoom) {
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::PostProcessing);
  FillVolume(Volume::Internal, 0);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  FillVolume(Volume::Internal, kPlenty);
  OpenFromMenu("Receiver Mode");
  Choose({"Receiver Mode", "Post-processing"});
  RunFor(10s);
  Exit();
  ASSERT_FALSE(FilesOf('R').empty());
  EXPECT_GE(ReadRawFileInTheOffice(FilesOf('R').back()).epochs.size(), 8u);
}

TEST_F(SurveyMishaps, AFinishedSurveyIsNoFailureWithoutItsCard) {
  RecordOnCard();
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::RealTime);
  StartSurvey("Logging Point");
  Screen().Press(Key::Survey);
  RunFor(4s);
  const auto name = std::filesystem::path(Value("File Name"));
  RemoveCard();
  EndSurvey();
  EXPECT_FALSE(Screen().Shows("Error")) << testing::PrintToString(Screen().Texts());
  InsertCard();
  EXPECT_EQ(ReadVectorFileInTheOffice(PathOf(name.native(), Volume::Card)).points.size(), 1u);
}

TEST_F(SurveyMishaps, APointOnTheCardIsNotWhatAFullMemoryRefuses) {
  RecordOnCard();
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::RealTime);
  Screen().Press(Key::Survey);
  Enter("Site ID", {"BM77"});
  Screen().Press(Key::Escape);
  StartSurvey("Logging Point");
  FillVolume(Volume::Internal, 0);
  Screen().Press(Key::Survey);
  RunFor(4s);
  Screen().ExpectTexts({"Control Points:", "Not enough space"});
  Screen().ExpectTidy("control-points-full");
  Screen().Press(Key::Enter);
  Screen().ExpectTexts({"Log (1)", "BM77 Averaging"});
}

TEST_F(SurveyMishaps, AnAlarmTellsOfEachLossOfALinesFix) {
  // On the way, the fix lapses for a second whenever the next corrections are due.
  sky::Station rover;
  rover.track = sky::CircleAround(AntennaOver(kMark), 30, 1.2);
  PlugInReceiver(rover, Base(), 57600, {5s, 1s});
  StartIn(ReceiverMode::RealTime);
  StartSurvey("Kinematic");
  ASSERT_TRUE(WaitForText("Fixed", 300s));
  Screen().Press(Key::Survey);
  for (int loss = 1; loss <= 2; ++loss) {
    SCOPED_TRACE(loss);
    EXPECT_FALSE(WaitForAlarm("Loss of lock", 30s));
    UnplugCorrections();
    EXPECT_TRUE(WaitForAlarm("Loss of lock", 60s));
    Choose({"Pause", "Log"});
    EXPECT_TRUE(WaitForAlarm("Loss of lock", 5s)) << "the next line has no fix, either";
    PlugInCorrections();
    ASSERT_TRUE(WaitForText("Fixed", 300s));
  }
}

/// From the arrival on, in seconds.
struct Visit {
  double log;  ///< when LOG is pressed, which may be on the way
  double stay;
};

struct Round {
  const char* name;
  int timeOnSite;
  bool fastMode;
  standin::BaseLink link;
  std::vector<Visit> visits;
  int fewestPoints;
  std::chrono::seconds way = 8s;  ///< From mark to mark
};

struct PointsLieOnTheirMarks : SurveyMishaps, testing::WithParamInterface<Round> {};

TEST_P(PointsLieOnTheirMarks, WheneverLogIsPressedAndTheAntennaCarriedOff) {
  constexpr double kFirstWalk = 304, kSpeed = 1.25;
  const double way = ToSeconds(GetParam().way);
  const sky::Horizon ground(AntennaOver(kMark));
  const auto markAt = [&](int number) { return ground.Offset({number * kSpeed * way, 0, 0}); };
  const std::vector<Visit>& visits = GetParam().visits;
  std::vector<sky::Waypoint> marks{{markAt(0), kFirstWalk}};
  for (const Visit& visit : visits) marks.push_back({markAt(static_cast<int>(std::ssize(marks))), visit.stay});
  marks.push_back({markAt(static_cast<int>(std::ssize(marks)))});
  sky::Station rover;
  rover.track = sky::WalkAlong(marks, kSpeed);
  WithStoredData([] {
    WriteSettings(setting::TimeOnSite, GetParam().timeOnSite);
    WriteSettings(setting::RealTimeFastMode, GetParam().fastMode);
  });
  PlugInReceiver(rover, Base(), 57600, GetParam().link);
  StartIn(ReceiverMode::RealTime);
  StartSurvey("Logging Point");
  ASSERT_TRUE(WaitForText("Fixed", 290s));

  double arrival = kFirstWalk;
  int told = 0;
  for (const auto& [log, stay] : visits) {
    arrival += way;
    ASSERT_TRUE(RunUntil([&] { return ToSeconds(Time().Now()) >= arrival + log; }, 300s));
    Screen().Press(Key::Survey);
    ASSERT_TRUE(RunUntil([&] { return !IsLogging(); }, 30s));
    if (Screen().Shows("Could Not")) {
      Screen().ExpectTidy("carried-off");
      Screen().Press(Key::Enter);
      ++told;
    }
    arrival += stay;
  }
  EndSurvey();
  const OfficeVectorFile file = ReadVectorFileInTheOffice(FilesOf('O').back());
  EXPECT_EQ(std::ssize(file.points) + told, std::ssize(visits));
  EXPECT_GE(std::ssize(file.points), GetParam().fewestPoints);
  for (const OfficeVector& point : file.points) {
    const sky::Enu place = ground.ToLocal(sky::Ecef{point.mark[0], point.mark[1], point.mark[2]} - markAt(0));
    EXPECT_LT(std::abs(std::remainder(place.east, kSpeed * way)), 0.2) << point.siteId;
  }
}

INSTANTIATE_TEST_SUITE_P(
    , PointsLieOnTheirMarks,
    testing::Values(Round{"LeftEarly", 15, true, {}, {{1, 13}, {1, 15}, {1, 15.5}, {1, 16}, {1, 17}, {1, 20}}, 2},
                    Round{"LogOnTheWay", 15, true, {}, {{-1, 18}, {-2, 18}, {-3, 18}, {-4, 18}}, 4},
                    Round{"LogOnTheWayWithASlowBase", 5, false, {10s, 0s}, {{-3, 22}, {-4, 22}, {-4, 22}}, 1},
                    Round{
                        "LogBetweenNearbyMarks", 5, false, {10s, 0s}, {{-3, 21}, {-3, 22}, {-3, 23}, {-3, 22}}, 2, 3s}),
    [](const auto& test) { return test.param.name; });

TEST_F(SurveyMishaps, APointThatHasLostItsFixIsNotPassedOffAsAGoodOne) {
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 30); });
  PlugInReceiver(Standing(), Base());
  StartIn(ReceiverMode::RealTime);
  StartSurvey("Logging Point");
  ASSERT_TRUE(WaitForText("Fixed", 300s));
  for (const bool lost : {false, true}) {
    const int beeps = BeepCount();
    Screen().Press(Key::Survey);
    if (lost) UnplugCorrections();
    RunFor(32s);
    EXPECT_EQ(BeepCount() - beeps, lost ? 0 : 1);
  }
  Screen().ExpectTexts({"0002: Float", "Loss of lock"});
  Screen().ExpectTidy("fix-lost");
  Screen().Press(Key::Enter);
  Screen().ExpectTexts({"Log (2)", "0002 Float"});
  EndSurvey();
  const OfficeVectorFile file = ReadVectorFileInTheOffice(FilesOf('O').back());
  ASSERT_EQ(file.points.size(), 2u);
  EXPECT_EQ(file.points[0].type, 4);
  EXPECT_EQ(file.points[1].type, 3);
}

TEST_F(SurveyMishaps, ADgpsPointHasNoBaseline) {
  WithStoredData([] {
    WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
    WriteSettings(setting::TimeOnSite, 2);
  });
  StartAtPage();
  const auto solve = [] {
    SolutionIntake::Instance().Accept(
        MakeSolution({Degrees(43.735, 7.42), 60}, engine::SolutionIndicator::Differential));
  };
  solve();
  StartSurvey("Logging Point");
  EXPECT_EQ(Value("Baseline"), "--");
  Screen().Press(Key::Survey);
  for (int second = 0; second < 3; ++second) {
    RunFor(1s);
    solve();
  }
  EndSurvey();
  const OfficeVector point = ReadVectorFileInTheOffice(FilesOf('O').back()).points.at(0);
  EXPECT_EQ(point.type, 2);
  EXPECT_THAT(point.baseline, testing::Each(0));
}

struct KilledSurvey : SurveyMishaps, testing::WithParamInterface<KindOfSurvey> {
  void ExpectEachSiteOnce() const {
    std::multiset<std::string> sites;
    for (const auto& path : FilesOf('O')) {
      for (const OfficeVector& point : ReadVectorFileInTheOffice(path, Ending::PerhapsCut).points) {
        EXPECT_FLOAT_EQ(point.antenna[0], 1.931F) << point.siteId;
        sites.insert(point.siteId);
      }
    }
    if (GetParam().mode != ReceiverMode::RealTime) {
      for (const auto& [site, moving, epochs, times] : ReadStretches()) {
        if (site.empty() || site == "????") continue;
        for (int i = 0; i < (moving ? epochs : 1); ++i) sites.insert(std::to_string(std::stoi(site) + i));
      }
    }
    EXPECT_GE(sites.size(), 2u);
    for (const std::string& site : sites) EXPECT_EQ(sites.count(site), 1) << site;
  }
};

TEST_P(KilledSurvey, GoesOnWithItsAntennaHeightAndTheNextSite) {
  WithStoredData([] {
    WriteSettings(setting::TimeOnSite, 2);
    WriteSettings(setting::LogIntervalTime, 1);
  });
  for (int run = 1; run <= 3; ++run) {
    SCOPED_TRACE(run);
    PlugInReceiver(Standing());
    StartIn(GetParam().mode);
    if (run == 1) {
      Screen().Press(Key::Survey);
      Enter("Antenna Height", {"01931"});
      Choose({"Height Type", "Vertical"});
      Screen().Press(Key::Escape);
    }
    StartSurvey(GetParam().kind);
    EXPECT_EQ(Value("Antenna Height"), "1.931m");
    for (int site = 0; site < 2; ++site) {
      Screen().Press(Key::Survey);
      RunFor(5s);
      AcknowledgeAlarms();
    }
    Kill();
    Advance(10min);
  }
  ExpectEachSiteOnce();
}

INSTANTIATE_TEST_SUITE_P(, KilledSurvey,
                         testing::Values(KindOfSurvey{"Points", ReceiverMode::RealTime, "Logging Point"},
                                         KindOfSurvey{"AutomaticPoints", ReceiverMode::RealTime, "Kinematic"},
                                         KindOfSurvey{"Line", ReceiverMode::PostProcessing, "Kinematic"},
                                         KindOfSurvey{"StopAndGo", ReceiverMode::Navigation, "Stop-and-go"}),
                         [](const auto& test) { return test.param.name; });

struct KinematicLine : SurveyMishaps, testing::WithParamInterface<KindOfSurvey> {};

TEST_P(KinematicLine, GivesNoSiteASecondTimeWithoutItsCard) {
  constexpr int kSeconds = 150;
  RecordOnCard();
  WithStoredData([] { WriteSettings(setting::LogIntervalTime, 1); });
  PlugInReceiver(Standing());
  StartIn(GetParam().mode);
  StartSurvey(GetParam().kind);
  Screen().Press(Key::Survey);
  RunFor(std::chrono::seconds(kSeconds));
  Kill();
  RemoveCard();
  PlugInReceiver(Standing());
  StartIn(GetParam().mode);
  StartSurvey(GetParam().kind);
  EXPECT_GT(std::stoi(Value("Site ID")), kSeconds);
}

TEST_P(KinematicLine, PassesOverTheOthersWhenItBeginsAtAnEarlierPoint) {
  WithStoredData([] { WriteSettings(setting::LogIntervalTime, 1); });
  PlugInReceiver(Standing());
  StartIn(GetParam().mode);
  StartSurvey(GetParam().kind);
  std::string next;
  for (const auto& [typed, time] : std::vector<std::pair<std::string_view, std::chrono::seconds>>{
           {"", 5s}, {"", 5s}, {"0001", 3s}, {"0002", 15s}, {"", 3s}}) {
    if (!typed.empty()) {
      Choose({"Survey Settings"});
      Enter("Site ID", {typed});
      Screen().Press(Key::Escape);
    }
    Screen().Press(Key::Survey);
    RunFor(time);
    Choose({"Pause"});
    EXPECT_GE(Value("Site ID"), next);
    next = Value("Site ID");
  }
  EndSurvey();
  if (GetParam().mode != ReceiverMode::RealTime) return;
  std::multiset<std::string> sites;
  for (const auto& point : ReadVectorFileInTheOffice(FilesOf('O').back()).points) sites.insert(point.siteId);
  EXPECT_EQ(sites.count("0001") + sites.count("0002"), 4);
  EXPECT_EQ(sites.size(), std::set(sites.begin(), sites.end()).size() + 2);
}

INSTANTIATE_TEST_SUITE_P(, KinematicLine,
                         testing::Values(KindOfSurvey{"AutomaticPoints", ReceiverMode::RealTime, "Kinematic"},
                                         KindOfSurvey{"Line", ReceiverMode::Navigation, "Kinematic"}),
                         [](const auto& test) { return test.param.name; });

TEST_F(SurveyMishaps, LinesFromOneControlPointShareNoOtherSite) {
  WithStoredData([] {
    WriteSettings(setting::LogIntervalTime, 1);
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43.735, 7.42), 58}}));
  });
  for (const std::string next : {"0001", "0005"}) {
    PlugInReceiver(Standing());
    StartIn(ReceiverMode::RealTime);
    StartSurvey("Kinematic");
    EXPECT_EQ(Value("Site ID"), next);
    for (int line = 0; line < 2; ++line) {
      if (line > 0) Choose({"Pause"});
      Choose({"Survey Settings"});
      // Nothing is measured there a second time.
      if (line > 0 && next == "0001") Enter("Site ID", {"0001"});
      Enter("Site ID", {"PIL1"});
      Screen().Press({Key::Enter, Key::Escape, Key::Survey});
      RunFor(3s);
    }
    Kill();
  }
  std::vector<std::string> sites;
  for (const auto& path : FilesOf('O')) {
    for (const OfficeVector& point : ReadVectorFileInTheOffice(path, Ending::PerhapsCut).points) {
      sites.push_back(point.siteId);
    }
  }
  EXPECT_THAT(sites, ElementsAre("PIL1", "0001", "0002", "PIL1", "0003", "0004",  //
                                 "PIL1", "0005", "0006", "PIL1", "0007", "0008"));
}

TEST_F(SurveyMishaps, ALineBeginsOnTheMarkThatItsFirstPointIsNamedAfter) {
  constexpr double kMetresPerSecond = 1.2, kMetresPerDegree = 111120;
  WithStoredData([] {
    WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
    WriteSettings(setting::LogIntervalTime, 60);
    WriteSettings(setting::LogIntervalDistance, 10);
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43, 7), 58}}));
  });
  StartAtPage();
  const auto solve = [](double metres) {
    SolutionIntake::Instance().Accept(MakeSolution({Degrees(43 + metres / kMetresPerDegree, 7), 60}));
  };
  solve(-20);
  for (const auto& [site, interval] : {std::pair("PIL1", "By Time"), std::pair("GATE", "By Distance")}) {
    Screen().Press(Key::Survey);
    Choose({"Survey mode", "Kinematic", "Interval Type", interval});
    Enter("Site ID", {site});
    if (Screen().Shows("Warning")) Screen().Press(Key::Enter);
    Choose({"Start"});
    Screen().Press(Key::Survey);
    solve(-20);  // A late base's, from before the arrival.
    for (int second = 0; second < 12; ++second) {
      RunFor(1s);
      solve(std::max(second - 1, 0) * kMetresPerSecond);
    }
    EndSurvey();
    const std::vector<OfficeVector> points = ReadVectorFileInTheOffice(FilesOf('O').back()).points;
    EXPECT_EQ(points.at(0).siteId, site);
    const GeodeticPosition mark = EcefToGeodetic({points[0].mark[0], points[0].mark[1], points[0].mark[2]});
    EXPECT_NEAR((ToDegrees(mark.latLon.latitude) - 43) * kMetresPerDegree, 0, 0.01);
    EXPECT_LE(points.size(), 2u) << "the others keep to the interval";
  }
}

TEST_F(SurveyMishaps, LinesOutOfFastModeShareNoSiteAndBeginWithTheirStart) {
  WithStoredData([] {
    WriteSettings(setting::RealTimeFastMode, false);
    WriteSettings(setting::LogIntervalTime, 1);
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43.735, 7.42), 58}}));
  });
  // From a slow base two solutions come at a time, and from a late one those of the last seconds.
  for (const standin::BaseLink link : {standin::BaseLink{10s, 1s}, standin::BaseLink{1s, 3s}}) {
    PlugInReceiver(Standing(), Base(), 57600, link);
    StartIn(ReceiverMode::RealTime);
    RunFor(60s);
    StartSurvey("Kinematic");
    std::set<int> starts{0};
    for (const bool onPillar : {true, true, false}) {
      if (onPillar) {
        Choose({"Survey Settings"});
        Enter("Site ID", {"PIL1"});
        Screen().Press({Key::Enter, Key::Escape});
      }
      starts.insert(GetGpsTime().seconds);
      Screen().Press(Key::Survey);
      RunFor(25s);
      Choose({"Pause"});
      RunFor(15s);
    }
    EndSurvey();
    std::set<std::string> sites;
    for (const OfficeVector& point : ReadVectorFileInTheOffice(FilesOf('O').back()).points) {
      EXPECT_TRUE(point.siteId == "PIL1" || sites.insert(point.siteId).second) << point.siteId;
      const int second = static_cast<int>(point.taken.second);
      EXPECT_LE(second - *std::prev(starts.lower_bound(second)), 25);
    }
    EXPECT_GT(sites.size(), 5u);
    Exit();
  }
}

TEST_F(SurveyMishaps, ASiteThatTheUserHasChosenOutlivesARestartUntilItIsMeasured) {
  WithStoredData([] {
    WriteSettings(setting::TimeOnSite, 2);
    WriteSettings(setting::LogIntervalTime, 1);
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{Degrees(43.735, 7.42), 58}}));
  });
  const auto choose = [this](const char* site) {
    Enter("Site ID", {site});
    if (Screen().Shows("Warning")) Screen().Press(Key::Enter);
    Screen().Press(Key::Escape);
  };
  const auto restart = [this] {
    Exit();
    PlugInReceiver(Standing());
    StartIn(ReceiverMode::RealTime);
    Screen().Press(Key::Survey);
  };
  restart();
  Choose({"Survey mode", "Logging Point", "Start"});
  for (const char* site : {"0001", "0002", "PIL1"}) {
    Choose({"Survey Settings"});
    choose(site);
    Screen().Press(Key::Survey);
    RunFor(5s);
  }
  EndSurvey();
  for (const char* site : {"PIL1", "0001"}) {
    Screen().Press(Key::Survey);
    choose(site);
    restart();
    EXPECT_EQ(Value("Site ID"), site);
    Screen().Press(Key::Escape);
  }
  StartSurvey("Kinematic");
  Screen().Press(Key::Survey);
  RunFor(5s);
  Kill();
  const std::string last = ReadVectorFileInTheOffice(FilesOf('O').back(), Ending::PerhapsCut).points.back().siteId;
  restart();
  EXPECT_EQ(Value("Site ID"), AdvanceSurveyPointName(last));
}

struct BasesBetweenSurveys : SurveyMishaps, testing::WithParamInterface<KindOfSurvey> {
  void SurveyTwoSites() {
    StartSurvey(GetParam().kind);
    for (int site = 0; site < 2; ++site) {
      Screen().Press(Key::Survey);
      RunFor(5s);
    }
    EndSurvey();
  }
};

TEST_P(BasesBetweenSurveys, ShareNoSiteWithThemAfterARestart) {
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  const PseudoTerminal radio = PlugInDataPort("COM1:");
  PlugInReceiver(Standing());
  StartIn(GetParam().mode);
  Screen().Press(Key::Survey);
  Enter("Site Description", {"Kerb"});
  Screen().Press(Key::Escape);
  SurveyTwoSites();
  for (const bool onTypedSite : {false, true}) {
    OpenFromMenu("Base Station");
    if (onTypedSite) Enter("Site ID", {"BAS1"});
    Choose({"Start"});
    if (Screen().Shows("not Fixed")) AnswerYes();
    RunFor(5s);
    Choose({"Stop"});
    AnswerYes();
  }
  Kill();
  PlugInReceiver(Standing());
  StartIn(GetParam().mode);
  SurveyTwoSites();
  Exit();

  std::vector<std::string> sites;
  for (const auto& path : FilesOf('R')) {
    for (const std::string& note : ReadRawFileInTheOffice(path, Ending::PerhapsCut).notes) {
      if (const std::size_t at = note.find("%FTR=0,"); at != note.npos) {
        sites.push_back(note.substr(at + 7, note.find('\r', at) - at - 7));
      }
    }
  }
  EXPECT_THAT(sites, ElementsAre("0001,Kerb", "0002,Kerb", "0003,Kerb", "BAS1,Kerb", "0004,Kerb", "0005,Kerb"));
}

INSTANTIATE_TEST_SUITE_P(, BasesBetweenSurveys,
                         testing::Values(KindOfSurvey{"Points", ReceiverMode::RealTime, "Logging Point"},
                                         KindOfSurvey{"StopAndGo", ReceiverMode::PostProcessing, "Stop-and-go"}),
                         [](const auto& test) { return test.param.name; });

struct CardOutAtTheStart : SurveyMishaps, testing::WithParamInterface<std::pair<const char*, const char*>> {
  void SurveyInMode() {
    OpenFromMenu("Receiver Mode");
    Choose({"Receiver Mode", GetParam().first});
    Screen().Press(Key::Escape);
    RunFor(3s);
    StartSurvey(GetParam().second);
  }
};

TEST_P(CardOutAtTheStart, StillCountsForTheNextSite) {
  InsertCard();
  WithStoredData([] {
    WriteSettings(setting::DataVolume, DataVolume::Card);
    WriteSettings(setting::TimeOnSite, 2);
  });
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  SurveyInMode();
  for (int site = 0; site < 2; ++site) {
    Screen().Press(Key::Survey);
    RunFor(5s);
  }
  const std::string next = Value("Site ID");
  Kill();
  RemoveCard();
  Advance(10min);

  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  InsertCard();
  SurveyInMode();
  EXPECT_EQ(Value("Site ID"), next);
  EndSurvey();
  Screen().Press(Key::Survey);
  Enter("Site ID", {"0001"});
  Screen().Press(Key::Escape);
  StartSurvey(GetParam().second);
  EXPECT_EQ(Value("Site ID"), "0001") << "was typed on purpose";
}

INSTANTIATE_TEST_SUITE_P(, CardOutAtTheStart,
                         testing::Values(std::pair("Real-time", "Kinematic"),
                                         std::pair("Post-processing", "Stop-and-go")),
                         [](const auto& test) { return std::string(test.param.first, 4); });

/// How a survey loses the file that it is writing, and how long it may take to find out.
struct LostFile {
  const char* name;
  std::chrono::seconds limit;
  std::function<void(Scenario&, const std::filesystem::path& file)> happen;
};

class EveryLostFile : public SurveyMishaps, public testing::WithParamInterface<std::tuple<KindOfSurvey, LostFile>> {
 protected:
  const KindOfSurvey& Kind() const { return std::get<KindOfSurvey>(GetParam()); }
  bool Is(std::string_view name) const { return Kind().name == name; }

  void Begin() {
    if (!Kind().kind) {
      OpenFromMenu("Base Station");
      Choose({"Start"});
    } else if (*Kind().kind) {
      StartSurvey(Kind().kind);
      if (!Is("Static")) Screen().Press(Key::Survey);
    }
  }

  /// As the screen has it, when it has any.
  std::string OpenFileName() { return Is("Mode") ? TheRawDataRecorder().FileName().value_or("") : Value("File Name"); }

  void ExpectEachSecondRecorded(double from, double to) const {
    std::set<int> seconds;
    std::set<std::string> names;
    for (const auto& path : AllFilesOf('R')) {
      EXPECT_TRUE(names.insert(path.filename()).second) << path << " replaces another one in the office";
      for (const OfficeEpoch& epoch : ReadRawFileInTheOffice(path, Ending::PerhapsCut).epochs) {
        seconds.insert(epoch.milliseconds / 1000);
      }
    }
    for (int second = static_cast<int>(from); second <= to; ++second) EXPECT_TRUE(seconds.contains(second)) << second;
  }

  /// Each ID for one point. That may also be in two files, as nobody knows what a card has got that was pulled.
  void ExpectSites(const std::set<std::string>& expected) const {
    std::map<std::string, double> sites;
    for (const auto& path : AllFilesOf('O')) {
      if (is_empty(path)) continue;  // It went with its card before its first point.
      for (const OfficeVector& point : ReadVectorFileInTheOffice(path).points) {
        EXPECT_EQ(sites.try_emplace(point.siteId, point.taken.second).first->second, point.taken.second);
      }
    }
    for (const std::string& site : expected) EXPECT_TRUE(sites.contains(site)) << site;
  }
};

TEST_P(EveryLostFile, GoesOnInAnotherOneThoughNobodyReadsTheMessage) {
  constexpr auto kTimeOnSite = 20s;
  const LostFile& loss = std::get<LostFile>(GetParam());
  RecordOnCard();
  WithStoredData([&] {
    WriteSettings(setting::TimeOnSite, static_cast<int>(kTimeOnSite.count()));
    WriteSettings(setting::LogIntervalTime, 1);
  });
  const PseudoTerminal radio = PlugInDataPort("COM1:");
  PlugInReceiver(Standing());
  StartIn(Kind().mode);
  Begin();
  const double start = EpochTime().seconds + 2;
  RunFor(10s);
  const std::string before = OpenFileName();
  bool broken = false;
  const SyncWatch watch([&](const std::filesystem::path& path) {
    if (broken && path.filename() == before) throw MediumFailure();
  });
  broken = true;
  loss.happen(*this, PathOf(before, Volume::Card));
  RunFor(loss.limit + kTimeOnSite);
  const double end = EpochTime().seconds - 1;
  AcknowledgeAlarms();
  const std::string after = OpenFileName();
  EXPECT_NE(after, before);
  EXPECT_TRUE(exists(PathOf(after)) || exists(PathOf(after, Volume::Card))) << after;

  const bool isPoint = Is("StopAndGo") || Is("Points"), isStatic = Is("Static");
  EXPECT_TRUE(!isPoint || Value("Site ID") == "0002");
  EXPECT_TRUE(!isStatic || Value("Elapsed") > FormatTimeSpan(kTimeOnSite + loss.limit)) << Value("Elapsed");
  if (Is("AutomaticPoints")) Choose({"Pause"});
  const std::string next = Value("Site ID");
  Exit();
  ExpectEachSecondRecorded(loss.name == std::string_view("Deleted") ? end - 10 : start, end);
  const std::vector<Stretch> stretches = ReadStretches();
  const auto isWholeSite = [&](const Stretch& stretch) {
    return stretch.site == "0001" && !stretch.moving && stretch.epochs >= kTimeOnSite.count();
  };
  const bool hasSite = isStatic || Is("StopAndGo") || Is("BaseStation");
  EXPECT_TRUE(!hasSite || std::ranges::any_of(stretches, isWholeSite));
  if (Is("Points")) ExpectSites({"0001"});
  if (Is("AutomaticPoints") && loss.name != std::string_view("Deleted")) {
    std::set<std::string> sites;
    for (std::string site = "0001"; site != next; site = AdvanceSurveyPointName(site)) sites.insert(site);
    EXPECT_GE(std::ssize(sites), kTimeOnSite.count() + 8);
    ExpectSites(sites);
  }
  if (Is("Line")) {
    std::map<std::string, int> lines;
    for (const auto& [site, moving, epochs, times] : stretches) {
      if (site.empty() || site == "????") continue;
      for (int i = 0; i < epochs; ++i) {
        EXPECT_EQ(lines.try_emplace(AdvanceSurveyPointName(site, i), times[i]).first->second, times[i])
            << "the office numbers them on from the site";
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    , EveryLostFile,
    testing::Combine(testing::Values(KindOfSurvey{"Static", ReceiverMode::Navigation, "Static"},
                                     KindOfSurvey{"StopAndGo", ReceiverMode::Navigation, "Stop-and-go"},
                                     KindOfSurvey{"Line", ReceiverMode::PostProcessing, "Kinematic"},
                                     KindOfSurvey{"AutomaticPoints", ReceiverMode::RealTime, "Kinematic"},
                                     KindOfSurvey{"Points", ReceiverMode::RealTime, "Logging Point"},
                                     KindOfSurvey{"BaseStation", ReceiverMode::RealTime},
                                     KindOfSurvey{"Mode", ReceiverMode::PostProcessing, ""}),
                     testing::Values(LostFile{"Pulled", 5s, [](Scenario& unit, const auto&) { unit.RemoveCard(); }},
                                     LostFile{"OutForAMoment", 5s,
                                              [](Scenario& unit, const auto&) {
                                                unit.RemoveCard();
                                                unit.InsertCard();
                                              }},
                                     LostFile{"Swapped", 5s,
                                              [](Scenario& unit, const auto&) {
                                                unit.RemoveCard();
                                                std::filesystem::create_directory(unit.PathOf("", Volume::Card));
                                              }},
                                     LostFile{"Deleted", 5s,
                                              [](Scenario&, const auto& file) { std::filesystem::remove(file); }},
                                     LostFile{"NotSecured", 120s, [](Scenario&, const auto&) {}})),
    [](const auto& test) {
      return std::string(std::get<KindOfSurvey>(test.param).name) + std::get<LostFile>(test.param).name;
    });

TEST_F(SurveyMishaps, AStaticSiteGoesOnInTheInternalMemory) {
  RecordOnCard();
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Static");
  RunFor(300s);
  RemoveCard();
  RunFor(10s);
  AcknowledgeAlarms();
  EXPECT_THAT(Value("Obs. Range"), HasSubstr("km"));
  EXPECT_GE(Value("Elapsed"), "00:05:10");
  EXPECT_EQ(Value("Site ID"), "0001");
  EndSurvey();
  Screen().Press(Key::Survey);
  EXPECT_EQ(Value("Site ID"), "0002");
}

TEST_F(SurveyMishaps, TheUserFirstHearsThatNothingIsRecorded) {
  RecordOnCard();
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::Navigation);
  StartSurvey("Static");
  RunFor(5s);
  RemoveCard();
  RunFor(5s);
  Screen().ExpectTexts({"logged to internal memory"});
  FillVolume(Volume::Internal, 0);
  RunFor(5s);
  Screen().ExpectTexts({"RECORDING STOPPED"});
  const auto elapsed = [this] {
    AcknowledgeAlarms();
    return Value("Elapsed");
  };
  const std::string atEnd = elapsed();
  RunFor(5s);
  EXPECT_EQ(elapsed(), atEnd);
}

TEST_F(SurveyMishaps, ABaseStationRecordsAgainByOneKeyOnceThereIsRoom) {
  const PseudoTerminal radio = PlugInDataPort("COM1:");
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::RealTime);
  OpenFromMenu("Base Station");
  Choose({"Using Bar", "Start"});
  RunFor(5s);
  FillVolume(Volume::Internal, 0);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  EXPECT_EQ(Value("File Name"), "--");
  FillVolume(Volume::Internal, kPlenty);
  const std::optional<GeodeticPosition> mark = TheBaseOutput().Mark();
  Screen().Press(Key::Survey);
  RunFor(10s);
  EXPECT_EQ(TheBaseOutput().Mark(), mark);
  Exit();
  const OfficeRawFile file = ReadRawFileInTheOffice(FilesOf('R').back());
  EXPECT_GE(file.epochs.size(), 9u);
  EXPECT_THAT(file.notes, testing::Contains(AllOf(HasSubstr("%FTR=0,0001,"), HasSubstr("%INB=0001"))));
}

TEST_F(SurveyMishaps, TheInternalMemoryTakesOverFromAFullCardWhenItIsChosen) {
  RecordOnCard();
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::PostProcessing);
  RunFor(5s);
  FillVolume(Volume::Card, 0);
  ASSERT_TRUE(WaitForAlarm("OUT OF MEMORY! RECORDING STOPPED!", 10s));
  OpenFromMenu("Setup");
  Choose({"Storage", "Internal Memory"});
  Screen().ExpectTexts({"logged to internal memory"});
  RunFor(10s);
  Exit();
  ASSERT_EQ(FilesOf('R').size(), 1u);
  EXPECT_GE(ReadRawFileInTheOffice(FilesOf('R')[0]).epochs.size(), 9u);
}

TEST_F(SurveyMishaps, TheProgramEndsWithoutTheLastPointsOnlyWhenTheUserSaysSo) {
  WithStoredData([] { WriteSettings(setting::LogIntervalTime, 1); });
  PlugInReceiver(Standing());
  const auto exit = [this] { OpenFromMenu("Exit"); };
  const auto clearMemory = [this] {
    OpenFromMenu("Setup");
    Choose({"Clear Memory", "All"});
    AnswerYes();
  };
  const std::pair<ReceiverMode, std::function<void()>> ends[] = {
      {ReceiverMode::RealTime, exit}, {ReceiverMode::PostProcessing, exit}, {ReceiverMode::RealTime, clearMemory}};
  for (const auto& [mode, end] : ends) {
    StartIn(mode);
    StartSurvey("Kinematic");
    Screen().Press(Key::Survey);
    RunFor(30s);
    const SyncWatch broken([&](const std::filesystem::path& path) {
      if (path.extension() == ".360") throw MediumFailure();
    });
    end();
    AnswerYes();
    ASSERT_TRUE(IsRunning());
    Screen().ExpectTexts({"Data could not be saved. Exit anyway?"});
    AnswerYes();
    EXPECT_FALSE(IsRunning());
  }
}

TEST_F(SurveyMishaps, TheModeThatAlwaysRecordsRepeatsTheAlarmOfAMissingAntennaButARealTimeSurveyDoesNot) {
  PlugInReceiver(Standing());
  Receiver().ConnectExternalAntenna(false);
  StartIn(ReceiverMode::RealTime);
  ASSERT_TRUE(WaitForAlarm("NO EXTERNAL ANTENNA", 10s));
  StartSurvey("Logging Point");
  Screen().Press(Key::Survey);
  EXPECT_FALSE(WaitForAlarm("NO EXTERNAL ANTENNA", 20s));
  EndSurvey();
  OpenFromMenu("Receiver Mode");
  Choose({"Receiver Mode", "Post-processing"});
  EXPECT_TRUE(WaitForAlarm("NO EXTERNAL ANTENNA", 10s));
  PassAsleep(10min);
  EXPECT_TRUE(WaitForAlarm("NO EXTERNAL ANTENNA", 30s));
}

TEST_F(SurveyMishaps, AutomaticPointsOutlastAPowerCut) {
  WithStoredData([] { WriteSettings(setting::LogIntervalTime, 1); });
  const TempFolder medium;
  const SyncWatch watch([&](const std::filesystem::path& path) {
    if (!path.filename().native().starts_with('O')) return;
    std::filesystem::copy_file(path, medium / "secured", std::filesystem::copy_options::overwrite_existing);
  });
  const auto pointsOnMedium = [&] {
    if (!std::filesystem::exists(medium / "secured")) return std::ptrdiff_t{0};
    return std::ssize(ReadVectorFileInTheOffice(medium / "secured", Ending::PerhapsCut).points);
  };
  PlugInReceiver(Standing());
  StartIn(ReceiverMode::RealTime);
  StartSurvey("Kinematic");
  Screen().Press(Key::Survey);
  RunFor(250s);
  EXPECT_GE(pointsOnMedium(), 125);
  Choose({"Pause"});
  EXPECT_EQ(pointsOnMedium(), TheVectorFile().RecordCount());
}

}  // namespace
}  // namespace plotvista::test
