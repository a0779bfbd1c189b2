// A first day with a new unit in the demo town, by its keys and cables alone, on the night that ends a GPS week.

#include <gmock/gmock.h>

#include "base/sentence.h"
#include "core/alarms/alarm_list.h"
#include "core/editing/waypoint_editing.h"
#include "core/geodesy/ellipsoid.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/waypoint_store.h"
#include "jobs/logging/job_store.h"
#include "receiver/host/track_sentences.h"
#include "shell/screens/navigation_page.h"
#include "shell/startup/start_up_screens.h"
#include "tests/scenario/unit.h"
#include "tests/support/field_sets/field_sets.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/receiver/xmodem_peer.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using testing::SizeIs;

constexpr std::chrono::seconds kTimeToFix = 600s;
constexpr double kFixedTolerance = 0.05;
constexpr double kWalkingSpeed = 2;

/// On the ground, so many metres from the middle of the town.
sky::Ecef Place(double east, double north) {
  return sky::Horizon(sky::PlaceAt(49.2, 9.9, 400)).Offset({east, north, 0});
}

std::string TargetName() {
  const std::optional<int> slot = GetTargetWaypoint();
  return slot ? GetWaypointDisplayName(*slot) : "no target";
}

class FieldDayThreads : public testing::TestWithParam<engine::Scheduling>, protected Unit {
 protected:
  FieldDayThreads() : Unit(GetParam()) {
    InstallBuiltMap(ContainerSlot::Base);
    InstallBuiltMap(ContainerSlot::Detail);
    Advance(FromSeconds(WeekTime{kStartTime.week + 1, 0} - kStartTime) - 10min);
    if (GetParam() == engine::Scheduling::LockStep) return;
    passTime_ = [this, pass = passTime_](Milliseconds time) {
      const WeekTime before = EpochTime();
      pass(time);
      if (receiverPluggedIn_ && EpochTime() != before) GiveTheEngineItsSecond();
    };
  }
  ~FieldDayThreads() override { Exit(); }

  void StartForTheFirstTime() {
    PlugInEverything();
    UnplugCorrections();
    Start().Press(Key::Enter, 2);
    Choose({"English"});
    ASSERT_TRUE(Screen().Front<DisclaimerScreen>());
    Screen().Press(Key::Enter);
    ASSERT_TRUE(Screen().Front<NotInitializedScreen>());
    Screen().Press(Key::Escape);
    ASSERT_TRUE(WaitForPosition());
    EXPECT_LT(FixError(), 10);
    ChooseRealTimeMode();
  }

  void GetAFixedSolution() {
    NewJob("Real-time");
    Screen().ExpectTexts({"Averaging"});
    PlugInCorrections();
    ASSERT_TRUE(WaitForText("Float", 60s));
    ASSERT_TRUE(WaitForText("Fixed", kTimeToFix));
    EXPECT_LT(FixError(), kFixedTolerance);
  }

  /// The week ends half-way along the road.
  void LogAPointALineAndAnArea() {
    Choose({"Str Light"});
    RunFor(5s);
    PressDone();

    ASSERT_TRUE(RunUntil([this] { return (EpochTime() + 20).week > kStartTime.week; }, 10min));
    ASSERT_EQ(EpochTime().week, kStartTime.week);
    Choose({"Road"});
    WalkTo(Place(80, 0));
    Screen().ExpectTexts({"Fixed"});
    PressDone();

    Choose({"Park"});
    for (const sky::Ecef corner : {Place(80, 30), Place(50, 30), Place(50, 0), Place(80, 0)}) WalkTo(corner);
    PressDone();
    Screen().Press(Key::NextPage);
  }

  void MarkAWaypointAndGoToAStreet() {
    Screen().Press({Key::Mark, Key::Enter});
    OpenFromMenu("GOTO");
    Screen().Press(Key::Right);
    Choose({"Streets, Roads"});
    const std::string street = Screen().FocusedText();
    Screen().Press(Key::Enter, 2);
    ASSERT_TRUE(Screen().Front<NavigationPage>());
    EXPECT_EQ(TargetName(), street);
  }

  void SurveyAPoint() {
    Screen().Press(Key::Survey);
    // In feet, as a new unit has it.
    Enter("Antenna Height", {"006335"});
    Choose({"Height Type", "Vertical"});
    Enter("Time on site (sec)", {"0005"});
    Choose({"Start"});
    Screen().Press(Key::Survey);
    ASSERT_TRUE(WaitForText("Log (1)", 10s)) << testing::PrintToString(Screen().Texts());
    vectorFile_ = TheVectorFile().FileName().value();
    rawFile_ = TheRawDataRecorder().FileName().value();
  }

  void LoseTheCorrections() {
    UnplugCorrections();
    ASSERT_TRUE(WaitForSolution("Averaging", 120s));
    PlugInCorrections();
    ASSERT_TRUE(WaitForSolution("Fixed", kTimeToFix));
    EXPECT_LT(FixError(), kFixedTolerance);
  }

  void LoseTheReceiver() {
    Receiver().Unplug();
    receiverPluggedIn_ = false;
    RunFor(10s);
    AcknowledgeAlarms();
    EXPECT_FALSE(HasStatus(Status::PositionAvailable));
    Screen().ExpectTidy("field-day-unplugged");
    EXPECT_NE(Solution(), "Fixed");
    EXPECT_FALSE(GetSolutionCopy().valid) << "the accuracy and the satellites of the last solution are still shown";
    PlugInEverything();
    ASSERT_TRUE(WaitForSolution("Fixed", kTimeToFix));
    EXPECT_LT(FixError(), kFixedTolerance);
  }

  void EndTheSurveyAndTheJob() {
    Screen().Press(Key::Escape);
    AnswerYes();
    OpenFromMenu("Close Job");
    EXPECT_FALSE(JobStore::Instance().IsJobOpen());
  }

  void DownloadTheJob() {
    const std::string downloaded = Download("JOB1.QPJ");
    std::string stored = ReadText(PathOf("JOB1.QPJ"));
    stored.resize((stored.size() + 127) / 128 * 128);
    EXPECT_TRUE(downloaded == stored) << downloaded.size() << " bytes for " << stored.size();
  }

  void SwitchOffAndOnAgain() {
    const std::vector<std::string> track = BuildTrackSentences(TrackForm::WithDate);
    const double antennaHeight = ReadSettings(setting::AntennaHeight);
    Screen().Press({Key::Menu, Key::End, Key::Enter});
    ASSERT_FALSE(IsRunning());
    EXPECT_EQ(Exit(), Application::Outcome::Ended);

    Start().Press(Key::Enter, 3);
    ASSERT_TRUE(Screen().Front<NavigationPage>());
    EXPECT_EQ(ReadSettings(setting::ReceiverMode), ReceiverMode::RealTime);
    EXPECT_EQ(ReadSettings(setting::PointName), "0002");
    EXPECT_EQ(ReadSettings(setting::AntennaHeight), antennaHeight);
    EXPECT_THAT(track, testing::Not(testing::IsEmpty()));
    EXPECT_THAT(BuildTrackSentences(TrackForm::WithDate), testing::IsSupersetOf(track));
    const WaypointRecord waypoint = GetWaypoint(FindWaypointByName("WPT001").value()).value();
    const Ecef marked = GeodeticToEcef({waypoint.position, 400});
    EXPECT_LT(Length(sky::Ecef{marked.x, marked.y, marked.z} - Place(80, 0)), kFixedTolerance);
    OpenFromMenu("Open Job");
    Choose({"JOB1.QPJ"});
    EXPECT_THAT(JobStore::Instance().Job()->container.features.Entries(), SizeIs(3));
    ASSERT_TRUE(WaitForSolution("Fixed", kTimeToFix));
    EXPECT_EQ(GetCurrentFix()->time.week, kStartTime.week + 1);
  }

  void ReadTheFilesInTheOffice() {
    const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
    ASSERT_THAT(features, SizeIs(3));
    const OfficeFeature &light = features[0], &road = features[1], &park = features[2];
    EXPECT_THAT(light.vertices, SizeIs(1));
    for (const OfficeFeature::Fix& fix : light.fixes) {
      EXPECT_LT(Length(sky::Ecef{fix.x, fix.y, fix.z} - AntennaOver(Place(0, 0))), kFixedTolerance);
    }
    EXPECT_NEAR(road.length, 80, 0.5);
    EXPECT_GT(road.fixes.at(0).seconds, road.fixes.back().seconds) << "it begins in one week and ends in the next";
    EXPECT_NEAR(std::abs(park.area), 900, 10);

    const OfficeVectorFile survey = ReadVectorFileInTheOffice(PathOf(vectorFile_));
    ASSERT_THAT(survey.points, SizeIs(1));
    const OfficeVector& point = survey.points[0];
    EXPECT_EQ(point.type, 4) << "fixed";
    EXPECT_EQ(point.taken.first, kStartTime.week + 1);
    EXPECT_LT(Length(sky::Ecef{point.mark[0], point.mark[1], point.mark[2]} - Place(80, 0)), kFixedTolerance);

    const OfficeRawFile raw = ReadRawFileInTheOffice(PathOf(rawFile_));
    EXPECT_EQ(raw.week, kStartTime.week + 1);
    EXPECT_THAT(raw.notes, testing::Contains(testing::HasSubstr("%FTR=0,0001,")));
    EXPECT_THAT(raw.epochs, testing::Not(testing::IsEmpty()));
  }

 private:
  /// Driven time would run away from the engine's threads, which in the field have a real second for each epoch.
  void GiveTheEngineItsSecond() {
    const auto patience = HasStatus(Status::PositionAvailable) ? 10s : 50ms;
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (std::abs(GetCurrentFix().value_or(FixRecord()).time - EpochTime()) > 0.5 &&
           std::chrono::steady_clock::now() < deadline) {
      std::this_thread::sleep_for(200us);
    }
  }

  void PlugInEverything() {
    receiverPluggedIn_ = true;
    walk_.Set(sky::StandAt(AntennaOver(here_)));
    sky::Station rover, base;
    rover.track = [this](double time) { return walk_.Get()(time); };
    base.track = sky::StandAt(Place(300, -400));
    base.seed = 2;
    PlugInReceiver(rover, base);
    pluggedInAt_ = EpochTime();
  }

  /// It stands long enough at either end for a vertex to be logged there.
  void WalkTo(sky::Ecef place) {
    constexpr std::chrono::seconds kRest = 7s;
    const double start = EpochTime() - pluggedInAt_ + ToSeconds(kRest);
    walk_.Set(sky::WalkAlong({{AntennaOver(here_), start}, {AntennaOver(place)}}, kWalkingSpeed));
    RunFor(2 * kRest + std::chrono::seconds(std::lround(Length(place - here_) / kWalkingSpeed)));
    here_ = place;
  }

  /// The label of the present solution. The point stored last is shown beside its own.
  std::string Solution() {
    const std::vector<std::string> texts = Screen().Texts();
    const auto caption = std::ranges::find(texts, "Solution");
    return std::ranges::distance(caption, texts.end()) > 1 ? caption[1] : "";
  }

  bool WaitForSolution(std::string_view label, std::chrono::seconds limit) {
    return RunUntil([&] { return AcknowledgeAlarms(), Solution() == label; }, limit);
  }

  /// With lrzsz's rx. That works in real time, so the unit's time passes no faster meanwhile.
  std::string Download(const std::string& name) {
    std::string command = "$PQVWCMD,FIL,DOWNLOAD," + name;
    AppendNmeaChecksum(command);
    EXPECT_TRUE(host_.Write(AsBytes(command)));
    const auto isTransferring = [] { return IsAlarmActive(AlarmType::AlarmFileTransfer); };
    EXPECT_TRUE(RunUntil([&] { return std::this_thread::sleep_for(kTickPeriod), isTransferring(); }, 60s));

    const TempFolder office;
    XmodemPeer rx(host_, office.Path(), "rx -c job");
    EXPECT_TRUE(RunUntil([&] { return rx.HasEnded(kTickPeriod); }, 60s));
    EXPECT_TRUE(Eventually([&] { return !isTransferring(); }));
    AcknowledgeAlarms();
    return ReadText(office / "job");
  }

  PseudoTerminal host_ = PlugInDataPort(kLinkPortName);
  sky::Ecef here_ = Place(0, 0);
  Guarded<sky::Track> walk_;
  bool receiverPluggedIn_ = false;
  WeekTime pluggedInAt_;
  std::string vectorFile_;
  std::string rawFile_;
};

TEST_P(FieldDayThreads, FromTheFirstStartToTheOffice) {
  ASSERT_NO_FATAL_FAILURE(StartForTheFirstTime());
  ASSERT_NO_FATAL_FAILURE(GetAFixedSolution());
  ASSERT_NO_FATAL_FAILURE(LogAPointALineAndAnArea());
  ASSERT_NO_FATAL_FAILURE(MarkAWaypointAndGoToAStreet());
  ASSERT_NO_FATAL_FAILURE(SurveyAPoint());
  ASSERT_NO_FATAL_FAILURE(LoseTheCorrections());
  ASSERT_NO_FATAL_FAILURE(LoseTheReceiver());
  EndTheSurveyAndTheJob();
  DownloadTheJob();
  ASSERT_NO_FATAL_FAILURE(SwitchOffAndOnAgain());
  ReadTheFilesInTheOffice();
}

INSTANTIATE_TEST_SUITE_P(, FieldDayThreads, testing::Values(engine::Scheduling::LockStep, engine::Scheduling::Threads),
                         [](const auto& test) { return test.index == 0 ? "EngineInLockStep" : "EngineOnItsThreads"; });

TEST(RecordedDay, RealMeasurementsGiveFixedSolutionsInTheWholeProgram) {
  REQUIRE_FIELD_DATA("gnss/static-1m");
  const std::string set = "static-1m";
  Result<sky::Recording> recording = sky::ReadRecording(FieldSetFile(set, "rover.obs"), FieldSetFile(set, "nav.rnx"));
  ASSERT_TRUE(recording);
  const std::size_t epochCount = recording->epochs.size();
  const std::map<sky::Instant, sky::Ecef> truth = ReadTruth(set);

  Unit unit;
  unit.WithStoredData([] { WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime); });
  unit.PlugInReceiver(std::move(*recording), ReadBytes(FieldSetFile(set, "base.rtcm3")));
  unit.StartAtPage();
  unit.NewJob("Real-time");

  PositionErrors fixed;
  for (std::size_t epoch = 0; epoch < epochCount; ++epoch) {
    unit.RunFor(1s);
    if (!unit.Screen().Shows("Fixed")) continue;
    const FixRecord fix = GetCurrentFix().value();
    const sky::Instant time = sky::AtWeek(fix.time.week, std::chrono::seconds(std::lround(fix.time.seconds)));
    fixed.Add({fix.ecef.x, fix.ecef.y, fix.ecef.z}, truth.at(time));
  }
  std::cout << fixed.Count() << " of " << epochCount << " epochs fixed; RMS " << fixed.HorizontalRms() << " m across, "
            << fixed.VerticalRms() << " m in height; worst " << fixed.Worst() << " m\n";
  EXPECT_GE(fixed.Count(), 240);
  EXPECT_LT(fixed.HorizontalRms(), 0.01);
  EXPECT_LT(fixed.VerticalRms(), 0.02);
  EXPECT_LT(fixed.Worst(), kFixedTolerance);
}

TEST(RecordedDay, APointSurveyedWithRealSbasMessagesIsStoredAsSuch) {
  REQUIRE_FIELD_DATA("gnss/sbas");
  const std::string set = "sbas";
  Result<sky::Recording> recording = sky::ReadRecording(FieldSetFile(set, "rover.obs"), FieldSetFile(set, "nav.rnx"),
                                                        FieldSetFile(set, "messages.sbs"));
  ASSERT_TRUE(recording);
  const sky::Ecef truth = ReadTruth(set).begin()->second;

  Unit unit;
  unit.WithStoredData([] {
    WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
    WriteSettings(setting::SurveyKind, SurveyKind::LoggingPoint);
    WriteSettings(setting::TimeOnSite, 5);
  });
  unit.PlugInReceiver(std::move(*recording), {});
  unit.StartAtPage();
  ASSERT_TRUE(unit.RunUntil([] { return GetCurrentFix().value_or(FixRecord()).sbas; }, 200s));
  unit.AcknowledgeAlarms();
  unit.Screen().Press(Key::Survey);
  unit.Choose({"Start"});
  unit.Screen().Press(Key::Survey);
  ASSERT_TRUE(unit.WaitForText("0001 SBAS", 10s)) << testing::PrintToString(unit.Screen().Texts());
  const std::string file = TheVectorFile().FileName().value();
  unit.Screen().Press(Key::Escape);
  unit.AnswerYes();

  const OfficeVector point = ReadVectorFileInTheOffice(unit.PathOf(file)).points.at(0);
  EXPECT_EQ(point.type, 1);
  EXPECT_THAT(point.baseline, testing::Each(0));
  EXPECT_LT(sky::Length(sky::Ecef{point.mark[0], point.mark[1], point.mark[2]} - truth), 8);
}

}  // namespace
}  // namespace plotvista::test
