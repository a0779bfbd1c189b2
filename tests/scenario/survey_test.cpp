// A day's work with two units, by their keys alone. The program exists once in a process, so the base runs first, and
// the rover then lives through the same minutes with what the base sent.

#include <gmock/gmock.h>

#include "core/store/status_word.h"
#include "core/store/waypoint_store.h"
#include "navscreens/pages/compass_page.h"
#include "survey/stakeout_screen.h"
#include "tests/scenario/unit.h"
#include "tests/support/core/test_core.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/shell_command.h"
#include "tools/sky/rinex.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using test::AntennaOver;

constexpr std::chrono::seconds kDay = 330s;
constexpr std::chrono::seconds kWalkStarts = 280s;
constexpr double kTolerance = 0.03;

const sky::Ecef kBaseMark = sky::PlaceAt(43.735, 7.42, 58);
const sky::Ecef kFirstMark = sky::PlaceAt(43.737, 7.417, 64);
const sky::Ecef kPeg = sky::PlaceAt(43.7371, 7.4171, 64.25);

double Apart(const std::array<double, 3>& a, sky::Ecef b) { return std::hypot(a[0] - b.x, a[1] - b.y, a[2] - b.z); }

struct Unit : test::Unit {
  Unit() {
    WithStoredData([] { WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres); });
  }

  void SwitchOnForRealTime() {
    StartAtPage();
    ASSERT_TRUE(WaitForPosition());
    ChooseRealTimeMode();
  }

  void EnterPoleHeight() {
    Enter("Antenna Height", {"1.931"});
    Choose({"Height Type", "Vertical"});
  }
};

/// All that leaves the base's link port.
Bytes RunTheBase() {
  Unit base;
  PseudoTerminal radio = base.PlugInDataPort("COM1:");
  sky::Station station;
  station.track = sky::StandAt(AntennaOver(kBaseMark));
  station.seed = 2;
  base.PlugInReceiver(station);
  base.SwitchOnForRealTime();

  base.OpenFromMenu("Base Station");
  base.Enter("Position", {"43440600000N", "007251200000E"});
  base.Enter("Ellipsoidal Elevation", {"58"});
  base.EnterPoleHeight();
  base.Enter("Station ID", {"0321"});
  base.Choose({"Start"});

  Bytes sent;
  std::array<std::uint8_t, 1024> buffer;
  const auto listen = [&](Milliseconds patience) {
    while (const std::size_t count = radio.Read(buffer, patience))
      sent.insert(sent.end(), &buffer[0], &buffer[0] + count);
  };
  for (; base.Time().Now() < kDay; listen(0ms)) base.RunFor(1s);
  base.Screen().ExpectTidy("survey-day-base");
  base.Choose({"Stop"});
  base.AnswerYes();
  listen(50ms);

  const std::size_t whenStopped = sent.size();
  base.RunFor(3s);
  listen(0ms);
  EXPECT_EQ(sent.size(), whenStopped);
  return sent;
}

void ExpectConvbinReadsTheBase(const Bytes& sent) {
  const test::TempFolder folder;
  test::WriteText(folder / "base.rtcm3", AsText(sent));
  const test::CommandResult run = test::RunCommand({"convbin", "-r", "rtcm3", "-tr", "2026/12/26", "12:00:00", "-v",
                                                    "3.04", "-o", folder / "base.obs", folder / "base.rtcm3"});
  const auto epochs = sky::ReadRinexObservations(folder / "base.obs");
  ASSERT_TRUE(epochs) << run.errors;
  EXPECT_GT(std::ssize(*epochs), (kDay - 30s).count());
  EXPECT_LT(Length(epochs->front().position.value() - AntennaOver(kBaseMark)), 0.001);
}

TEST(SurveyDay, ARoverFixesOnTheBasesOutputLogsAPointAndStakesOutAWaypoint) {
  const Bytes corrections = RunTheBase();
  ExpectConvbinReadsTheBase(corrections);

  Unit rover;
  rover.WithStoredData(
      [] { EXPECT_TRUE(AddWaypoint({.name = "PEG", .position = test::Degrees(43.7371, 7.4171), .altitude = 64.25})); });
  sky::Station walker;
  walker.track = sky::WalkAlong({{AntennaOver(kFirstMark), ToSeconds(kWalkStarts)}, {AntennaOver(kPeg)}}, 1.2);
  rover.PlugInReceiver(walker, corrections);
  rover.SwitchOnForRealTime();
  test::TestScreen& screen = rover.Screen();

  screen.Press(Key::Survey);
  rover.EnterPoleHeight();
  rover.Enter("Site ID", {"A1"});
  rover.Enter("Time on site (sec)", {"0005"});
  rover.Choose({"Survey mode", "Stakeout", "Start"});
  ASSERT_TRUE(rover.WaitForText("Fixed", kWalkStarts - 30s));
  EXPECT_LT(rover.FixError(), kTolerance);
  EXPECT_EQ(GetSolutionCopy().baseId, "0321");
  screen.Press(Key::Survey);
  ASSERT_TRUE(rover.WaitForText("Log (1)", 10s));
  screen.ExpectTidy("survey-day-session");

  rover.Choose({"Stakeout to", "PEG"});
  rover.RunFor(2s);
  EXPECT_TRUE(screen.Front<StakeoutCompassPage>());
  screen.ExpectTidy("survey-day-compass");
  ASSERT_TRUE(rover.RunUntil([&] { return screen.Front<StakeoutScreen>(); }, kDay));
  rover.RunFor(4s);
  screen.ExpectTidy("survey-day-stakeout");
  rover.Choose({"Store"});
  ASSERT_TRUE(rover.WaitForText("Log (2)", 10s));

  const std::string fileName = TheVectorFile().FileName().value();
  screen.Press(Key::Escape);
  rover.AnswerYes();
  EXPECT_TRUE(screen.Front<NavigationPage>());

  const test::OfficeVectorFile file = test::ReadVectorFileInTheOffice(rover.PathOf(fileName));
  ASSERT_EQ(file.points.size(), 2u);
  for (const test::OfficeVector& point : file.points) EXPECT_EQ(point.type, 4) << "fixed";
  EXPECT_LT(Apart(file.points[0].mark, kFirstMark), kTolerance);
  EXPECT_LT(Apart(file.points[1].mark, kPeg), kTolerance);
  EXPECT_EQ(file.points[1].pointName, "PEG");
  EXPECT_THAT(file.points[1].description, testing::MatchesRegex("[EW]0.0[0-2],[NS]0.0[0-2],[-+]0.0[0-2]"));
}

struct Occupation {
  const char* name;
  double metres;  ///< Walked before it, or during it.
  double speed;
  std::chrono::seconds begins;
  standin::BaseLink link;
  bool inStep = false;  ///< With the base station, out of fast mode, and with the shortest time on site.
};

struct OccupationInMotion : testing::TestWithParam<Occupation> {};

TEST_P(OccupationInMotion, KeepsItsFixAndIsLoggedWhereThePoleStands) {
  const auto& [name, metres, speed, begins, link, inStep] = GetParam();
  const sky::Ecef mark = sky::Horizon(kFirstMark).Offset({metres, 0, 0});
  sky::Station pole, base;
  pole.track = sky::WalkAlong({{AntennaOver(kFirstMark), ToSeconds(kWalkStarts)}, {AntennaOver(mark)}}, speed);
  base.track = sky::StandAt(kBaseMark);
  base.seed = 2;
  Unit rover;
  rover.WithStoredData([inStep] {
    WriteSettings(setting::RealTimeFastMode, !inStep);
    if (inStep) WriteSettings(setting::TimeOnSite, 2);
  });
  rover.PlugInReceiver(pole, base, 57600, link);
  rover.SwitchOnForRealTime();
  rover.Screen().Press(Key::Survey);
  rover.EnterPoleHeight();
  rover.Choose({"Start"});
  ASSERT_TRUE(rover.RunUntil([&] { return rover.Time().Now() > begins; }, kDay));
  rover.Screen().Press(Key::Survey);
  ASSERT_TRUE(rover.WaitForText("Log (1)", 20s));

  const test::OfficeVector point =
      test::ReadVectorFileInTheOffice(rover.PathOf(TheVectorFile().FileName().value())).points.at(0);
  EXPECT_EQ(point.type, 4) << "fixed";
  EXPECT_LT(Apart(point.mark, mark), kTolerance);
}

INSTANTIATE_TEST_SUITE_P(, OccupationInMotion,
                         testing::Values(Occupation{"PoleSetAgain", 0.4, 0.4, kWalkStarts - 5s, {}},
                                         Occupation{"OnArrivalWithASlowBase", 10, 1.2, kWalkStarts + 10s, {5s, 1s}},
                                         Occupation{"OnArrivalWithALateBase", 10, 1.2, kWalkStarts + 10s, {1s, 3s}},
                                         Occupation{"InStepWithALateBase", 11, 1.2, kWalkStarts + 10s, {1s, 3s}, true},
                                         Occupation{"InStepWithASlowBase", 11, 1.2, kWalkStarts + 10s, {5s, 3s}, true}),
                         [](const auto& test) { return std::string(test.param.name); });

TEST(SurveyDay, AnAntennaThatStandsOnTheMarkItselfNeedsNoHeight) {
  constexpr double kPhaseCentre = 0.069;  ///< Above the bottom of the antenna's mount
  sky::Station antenna, base;
  antenna.track = sky::StandAt(sky::Horizon(kFirstMark).Offset({0, 0, kPhaseCentre}));
  base.track = sky::StandAt(kBaseMark);
  base.seed = 2;
  Unit rover;
  rover.PlugInReceiver(antenna, base);
  rover.SwitchOnForRealTime();
  rover.Screen().Press(Key::Survey);
  rover.Screen().ExpectTexts({"0.000m", "Slant"});
  rover.Choose({"Start"});
  ASSERT_TRUE(rover.WaitForText("Fixed", kWalkStarts));
  rover.Screen().Press(Key::Survey);
  ASSERT_TRUE(rover.WaitForText("Log (1)", 20s));

  const test::OfficeVector point =
      test::ReadVectorFileInTheOffice(rover.PathOf(TheVectorFile().FileName().value())).points.at(0);
  EXPECT_LT(Apart(point.mark, kFirstMark), kTolerance);
  EXPECT_THAT(point.antenna, testing::ElementsAre(0, 0, testing::FloatEq(kPhaseCentre)));
}

/// With so many epochs a second.
struct StaticSurvey : testing::TestWithParam<int> {};

TEST_P(StaticSurvey, RecordsItsSiteOnTheIntervalAndEndsWithTheProgram) {
  Unit unit;
  sky::Station station;
  station.track = sky::StandAt(AntennaOver(kFirstMark));
  unit.PlugInReceiver(sky::SimulatedSky().Record(station, 60 * GetParam(), 1000ms / GetParam()), {});
  unit.StartAtPage();
  ASSERT_TRUE(unit.RunUntil([] { return HasStatus(Status::PositionAvailable); }));
  unit.Screen().Press(Key::Survey);
  unit.EnterPoleHeight();
  unit.Choose({"Recording interval", "2 sec", "Start"});
  unit.RunFor(20s);
  unit.Screen().ExpectTidy("survey-day-static");
  const std::string fileName = TheRawDataRecorder().FileName().value();
  EXPECT_EQ(unit.Exit(), Application::Outcome::Ended);

  const test::OfficeRawFile file = test::ReadRawFileInTheOffice(unit.PathOf(fileName));
  EXPECT_EQ(file.epochs.size(), 10u);
  for (const test::OfficeEpoch& epoch : file.epochs) EXPECT_EQ(epoch.milliseconds % 2000, 0);
  EXPECT_THAT(file.notes, testing::Contains(testing::HasSubstr("%FTR=0,0001,\r\n%ANT=000.000,0.000,001.931")));
  unit.WithStoredData([] { EXPECT_EQ(ReadSettings(setting::PointName), "0002"); });
}

INSTANTIATE_TEST_SUITE_P(, StaticSurvey, testing::Values(1, 5),
                         [](const auto& test) { return "At" + std::to_string(test.param) + "Hz"; });

}  // namespace
}  // namespace plotvista
