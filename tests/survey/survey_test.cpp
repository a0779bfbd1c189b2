#include <gmock/gmock.h>

#include "base/angles.h"
#include "core/alarms/alarm_monitor.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/waypoint_store.h"
#include "navscreens/pages/compass_page.h"
#include "receiver/internal/receiver_requests.h"
#include "receiver/ports/data_port_table.h"
#include "setup/language_screen.h"
#include "setup/receiver_mode_screen.h"
#include "survey/base_station_screens.h"
#include "survey/register_survey.h"
#include "survey/stakeout_screen.h"
#include "survey/survey_session_screen.h"
#include "surveydata/antenna.h"
#include "surveydata/control_points.h"
#include "surveydata/site_descriptions.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/receiver/test_positioning.h"
#include "tests/support/shell/test_shell.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using engine::SolutionIndicator;
using testing::ElementsAre;

const GeodeticPosition kHere{Degrees(43.735, 7.42), 60};

class SurveyTest : public testing::Test, public TestShell {
 protected:
  SurveyTest() {
    RegisterSurvey(shell);
    RecordingPage::FillIn(shell);
    SetExternalAntennaConnected(true);
    WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
    WriteSettings(setting::RawDataInterval, 1);
  }

  void SetMode(ReceiverMode mode, SurveyKind kind = SurveyKind::Static) {
    WriteSettings(setting::ReceiverMode, mode);
    WriteSettings(setting::SurveyKind, kind);
    ApplyReceiverMode();
    Solve();
  }

  void Solve(SolutionIndicator indicator = SolutionIndicator::RtkFixed) {
    SolutionIntake::Instance().Accept(MakeSolution(kHere, indicator));
  }

  void Record() {
    MeasurementEpoch epoch{.week = GetGpsTime().week};
    epoch.solution.millisecondsOfWeek = static_cast<int>(GetGpsTime().seconds) * 1000;
    for (int prn = 1; prn <= 8; ++prn) epoch.measurements.push_back({.satellite = prn, .channel = prn});
    TheRawDataRecorder().RunRecordingCycle(epoch, true);
  }

  /// With a solution and measurements each second.
  void Stand(std::chrono::seconds time, SolutionIndicator indicator = SolutionIndicator::RtkFixed) {
    for (; time > 0s; --time) {
      screen.Advance(1s);
      Solve(indicator);
      Record();
    }
  }

  /// A base station needs a port to send on.
  void OpenBaseStation() {
    TheDataPorts().StartDataPortTasks();
    Run(CommandId::BaseStation);
  }

  void Run(CommandId command) {
    screen.Do([&] { EXPECT_TRUE(shell.Run(command)); });
  }

  void Choose(std::initializer_list<std::string_view> rows) {
    for (const std::string_view row : rows) screen.Choose(row);
  }

  void Enter(std::string_view row, std::string_view text) {
    screen.Choose(row);
    screen.Type(text);
    screen.Press(Key::Enter);
  }

  void Dismiss(std::string_view message) {
    screen.ExpectTexts({message});
    screen.Press(Key::Enter);
  }

  void StartSurvey(ReceiverMode mode, SurveyKind kind) {
    SetMode(mode, kind);
    Run(CommandId::SurveySettings);
    screen.Choose("Start");
    ASSERT_TRUE(screen.Front<SurveySessionScreen>());
  }

  void EndSurvey() {
    screen.Press(Key::Escape);
    screen.TapText("Yes");
  }

  /// Ends the survey, and gives the site notes of its raw-data file.
  std::vector<std::string> EndAndReadSites() {
    const std::string name = TheRawDataRecorder().FileName().value();
    EndSurvey();
    std::vector<std::string> sites;
    for (const std::string& note : ReadRawFileInTheOffice(PathOf(name)).notes) {
      const std::size_t start = note.find("%FTR=");
      if (start == std::string::npos) continue;
      sites.push_back(note.substr(start + 5, note.find('\r', start) - start - 5));
      if (note.find("%INB") != std::string::npos) sites.back() += " on the bar";
    }
    return sites;
  }

  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  HostSpy host;
  Positioning positioning{{.host = host}};
  TestScreen screen{Time()};
};

TEST_F(SurveyTest, BadEntriesAreRefusedAndChangeNothing) {
  Run(CommandId::SurveySettings);
  screen.Choose("Start");
  Dismiss("not computed");
  EXPECT_FALSE(TheRawDataRecorder().IsRecording());

  Choose({"Survey mode", "Stop-and-go"});
  const std::array<std::array<std::string_view, 3>, 4> entries{{{"Site ID", "A?", "Invalid ID."},
                                                                {"Receiver ID", "../", "Invalid ID."},
                                                                {"Time on site (sec)", "9999", "3600"},
                                                                {"Antenna Height", "99.5", "99.000"}}};
  for (const auto& [row, text, message] : entries) {
    Enter(row, text);
    Dismiss(message);
    screen.Press(Key::Escape, screen.Front<TextEntryPopup>() ? 2 : 1);
  }
  EXPECT_EQ(ReadSettings(setting::PointName), "0001");
  EXPECT_EQ(ReadSettings(setting::ReceiverId), "1234");
  EXPECT_EQ(ReadSettings(setting::TimeOnSite), 15);
  EXPECT_EQ(ReadSettings(setting::AntennaHeight), 0);
}

TEST_F(SurveyTest, AntennasAreTypedInTheUnitOfHeightsAndDescriptionsAreOfferedAgain) {
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Feet);
  Run(CommandId::SurveySettings);
  Enter("Antenna Height", "006500");
  EXPECT_NEAR(ReadSettings(setting::AntennaHeight), 6.5 * 0.3048, 1e-4);
  Choose({"Antenna", "Antenna Type", "Null Antenna"});
  Enter("Antenna Radius", "0500");
  screen.ExpectTexts({"User"});
  Enter("Phase Center Offset", "0.25");
  Enter("SHMP Offset", "-0.125");
  const AntennaConstants typed = ReadAntennaSetup().constants;
  EXPECT_NEAR(typed.radius, 0.1524, 1e-4);
  EXPECT_NEAR(typed.phaseCenterOffset, 0.0762, 1e-4);
  EXPECT_NEAR(typed.shmpOffset, -0.0381, 1e-4);
  screen.Press(Key::Escape);

  Enter("Site Description", "Kerb");
  screen.Choose("Site Description");
  Enter("New", "Drain");
  screen.Choose("Site Description");
  EXPECT_THAT(screen.ListRows(), ElementsAre("New", "Drain", "Kerb"));
  screen.Choose("Kerb");
  EXPECT_EQ(ReadSettings(setting::SiteDescription), "Kerb");
}

TEST_F(SurveyTest, StopAndGoInitialisesOnTheBarAndNotesEachOccupation) {
  SetMode(ReceiverMode::Navigation);
  Run(CommandId::SurveySettings);
  Choose({"Survey mode", "Stop-and-go", "Init Mode", "Bar"});
  Enter("Site ID", "b7");
  EXPECT_FALSE(TheEngine().AmbiguityDop().IsReinitialisationDue());
  screen.Choose("Start");
  EXPECT_TRUE(TheEngine().AmbiguityDop().IsReinitialisationDue());
  screen.ExpectTexts({"Init", "0%"});
  screen.Choose("Initialize");
  EXPECT_TRUE(TheSurveyState().checkLossOfLock && TheSurveyState().occupying && IsDataCollectionActive());
  Stand(299s);
  screen.Advance(500ms);
  EXPECT_TRUE(TheSurveyState().occupying);
  Stand(2s);
  Choose({"Log", "Cancel", "Log"});
  Stand(16s);

  EXPECT_THAT(EndAndReadSites(),
              ElementsAre("1,????,", "0,B700, on the bar", "1,????,", "0,B701,", "1,????,", "0,B701,", "1,????,"));
  EXPECT_EQ(ReadSettings(setting::PointName), "B702");
  EXPECT_TRUE(GetControlPoint("B700"));
  EXPECT_FALSE(TheRawDataRecorder().IsRecording() || TheSurveyState().checkLossOfLock || IsDataCollectionActive());
}

TEST_F(SurveyTest, AKinematicLineStartsOnAKnownPointOnly) {
  ASSERT_TRUE(StoreControlPoint({"PIL1", "Pillar", {}}));
  WriteSettings(setting::SurveyOption, static_cast<int>(SurveyStart::KnownPoint));
  StartSurvey(ReceiverMode::PostProcessing, SurveyKind::Kinematic);
  screen.Choose("Initialize");
  Dismiss("not found");
  Choose({"Survey Settings", "Known Point", "PIL1"});
  screen.Press({Key::Escape, Key::Survey});
  Stand(16s);
  Choose({"Log", "Pause"});
  EXPECT_THAT(EndAndReadSites(), ElementsAre("1,????,", "0,PIL1,Pillar", "1,????,", "1,0001,", "1,????,"));
  EXPECT_TRUE(TheRawDataRecorder().IsRecording()) << "the receiver mode goes on into its next file";
}

TEST_F(SurveyTest, AnOccupationEndsOnTimeBehindThePages) {
  StartSurvey(ReceiverMode::RealTime, SurveyKind::Static);
  EXPECT_FALSE(shell.IsOffered(CommandId::BaseStation));
  screen.Choose("Survey Settings");
  Enter("Site ID", "7");
  screen.Press({Key::Escape, Key::Survey, Key::NextPage});
  Stand(14s);
  EXPECT_EQ(TheVectorFile().RecordCount(), 0);
  Stand(2s);
  ASSERT_TRUE(screen.Front<RecordingPage>());
  screen.Press(Key::Survey);
  screen.ExpectTexts({"Logging Point", "Log (1)", "0007 Fixed", "0008"});
  EXPECT_NEAR(GetControlPoint("0007").value().mark.value().height, 60 - ComputeAntennaVerticalHeight(), 1e-3);

  screen.Press({Key::Escape, Key::Enter});
  EXPECT_TRUE(TheVectorFile().FileName()) << "the offered answer is No";
  EXPECT_THAT(EndAndReadSites(), ElementsAre("1,????,", "0,0007,", "1,????,"));
  EXPECT_FALSE(TheVectorFile().FileName() || TheSurveyState().sessionOpen);
}

TEST_F(SurveyTest, AHeightTypedDuringAnOccupationCountsFromTheNextPointOn) {
  ASSERT_TRUE(StoreControlPoint({"PIL1", "Pillar", kHere}));
  StartSurvey(ReceiverMode::RealTime, SurveyKind::LoggingPoint);
  screen.Choose("Survey Settings");
  Enter("Antenna Height", "2");
  Choose({"Height Type", "Vertical"});
  screen.Press({Key::Escape, Key::Survey});
  Stand(3s);
  Run(CommandId::InitializeRtk);
  Choose({"Known Point", "PIL1"});
  Enter("Antenna Height", "3.5");
  screen.Press(Key::Escape, 2);
  screen.ExpectTexts({"Logging...", "2.000m"});
  Stand(14s);
  screen.ExpectTexts({"0001 Fixed", "3.500m"});
  screen.Press(Key::Survey);
  Stand(16s);

  const std::string file = TheVectorFile().FileName().value();
  EndSurvey();
  std::vector<float> heights;
  for (const OfficeVector& point : ReadVectorFileInTheOffice(PathOf(file)).points) heights.push_back(point.antenna[0]);
  EXPECT_THAT(heights, ElementsAre(2, 3.5));
}

TEST_F(SurveyTest, APointThatIsNotStoredIsReportedAndKeepsItsName) {
  StartSurvey(ReceiverMode::RealTime, SurveyKind::LoggingPoint);
  screen.Choose("Log");
  screen.Advance(16s);
  Dismiss("Cannot log");
  screen.Choose("Log");
  FillVolume(Volume::Internal);
  Stand(16s);
  Dismiss("Not enough");
  EXPECT_EQ(TheVectorFile().RecordCount(), 0);
  EXPECT_EQ(ReadSettings(setting::PointName), "0001");
}

struct Occupation {
  const char* name;
  int timeOnSite;
  std::vector<double> speeds;  ///< northwards, up to each solution from LOG on; m/s
  bool isStored;
  bool isOnTheWay = false;  ///< Only in real time: the raw data of a site begin with LOG.
  bool isLifted = false;    ///< The speeds at which it is not carried are upwards.
};

class SurveyOccupationTest : public SurveyTest, public testing::WithParamInterface<Occupation> {};

TEST_P(SurveyOccupationTest, EndsWithASiteOnlyWhereTheAntennaHasStood) {
  WriteSettings(setting::TimeOnSite, GetParam().timeOnSite);
  for (const auto& [mode, kind] : {std::pair{ReceiverMode::RealTime, SurveyKind::LoggingPoint},
                                   std::pair{ReceiverMode::Navigation, SurveyKind::StopAndGo}}) {
    WriteSettings(setting::PointName, "0001");
    StartSurvey(mode, kind);
    double way = 0;
    const auto solve = [&way](double speed) {
      // A slower antenna sways where it is, and nobody carries it faster.
      const bool isCarried = std::abs(speed) > 0.5 && std::abs(speed) < 3;
      if (isCarried) way += speed;
      engine::SolutionRecord solution = MakeSolution({Offset(kHere.latLon, way, 0), kHere.height});
      (GetParam().isLifted && !isCarried ? solution.velU : solution.velN) = speed;
      solution.speedOverGround = std::abs(solution.velN);
      SolutionIntake::Instance().Accept(solution);
    };
    for (const double speed : {1.2, GetParam().speeds.front()}) {
      screen.Advance(1s);
      solve(speed);
    }
    screen.Choose("Log");
    for (const double speed : GetParam().speeds) {
      screen.Advance(900ms);
      solve(speed);
      Record();
      screen.Advance(100ms);
    }
    screen.Advance(1s);
    const bool isStored = GetParam().isStored && (mode == ReceiverMode::RealTime || !GetParam().isOnTheWay);
    EXPECT_FALSE(TheSurveyState().occupying);
    EXPECT_EQ(ReadSettings(setting::PointName), isStored ? "0002" : "0001");
    EXPECT_EQ(screen.Shows("0001: Speed"), !isStored);
    if (!isStored) screen.Press(Key::Enter);
    EndSurvey();
  }
}

INSTANTIATE_TEST_SUITE_P(
    , SurveyOccupationTest,
    testing::Values(Occupation{"LeftTooEarly", 9, {0, 0, 0, 1.2, 1.2}, false},
                    Occupation{"LeftInTheLastSecond", 5, {0, 0, 0, 0, 0.4, 1.2, 1.2}, false},
                    Occupation{"LiftedInTheLastSecond", 5, {0, 0, 0, 0, 0.15, 1.2, 1.2}, false, false, true},
                    Occupation{"LeftByOneStep", 9, {0, 0, 0, 0, 1.2, 0, 0, 0, 0}, false},
                    Occupation{"LeftAfterSwaying", 4, {0, 0, 0, 0.4, 0.4, 0.4, 0.4, 0.4, 1.2}, false},
                    Occupation{"LeftSwayingAfterTheWay", 4, {1.2, 1.2, 1.2, 1.2, 0, 0, 0.4, 0.4, 0.4, 1.2, 1.2}, false},
                    Occupation{"LeftAtOnce", 5, {0, 1.2, 1.2, 1.2, 1.2, 0, 0, 0, 0, 0, 0}, false},
                    Occupation{"LeftBeforeItRests", 5, {0.3, 0.3, 1.2, 1.2, 1.2, 0, 0, 0, 0, 0, 0}, false},
                    Occupation{"LeftTooEarlyAfterTheLastSteps", 5, {1.2, 1.2, 1.2, 1.2, 0, 0, 1.2, 1.2}, false},
                    Occupation{"LeftAfterAMoment", 5, {1.2, 1.2, 0.5, 0.3, 1.2, 1.2, 1.2, 0, 0, 0, 0, 0}, false},
                    Occupation{"LeftAfterAMomentAtARun", 5, {0.9, 0.9, 0.4, 2.8, 2.8, 0, 0, 0, 0, 0, 0}, false},
                    Occupation{"LeftTheWayItCame", 5, {0.9, 0.9, -0.3, -1.2, -1.2, 0, 0, 0, 0, 0, 0}, false},
                    Occupation{"BegunWithTheLastSteps", 5, {1.2, 0.8, 0, 0, 0, 0, 0}, true},
                    Occupation{
                        "BegunWhileSlowingDown", 5, {1.2, 0.85, 1.2, 1.2, 1.2, 1.2, 0, 0, 0, 0, 0, 0}, true, true},
                    Occupation{"BegunOnTheWay", 5, {1.2, 1.2, 1.2, 1.2, 0.4, 0, 0, 0, 0, 0}, true, true},
                    Occupation{"BegunWithUnevenSteps", 5, {1.2, 1.0, 0.8, 1.1, 0.3, 0, 0, 0, 0, 0}, true, true},
                    Occupation{"RaisedAtTheMark", 5, {1.2, 1.2, 1.2, 1.2, 1.8, 0, 0, 0, 0, 0, 0}, true, true},
                    Occupation{"AWrongSpeedAmongTrees", 5, {0, 0, 0, 4, 0}, true},
                    Occupation{"SwayingInTheLastSecond", 5, {0, 0, 0, 0, 0.4, 0}, true},
                    Occupation{"NeverStill", 4, std::vector(14, 0.4), true},
                    Occupation{"OnTheWay", 2, {1.2, 1.2}, true}),
    [](const auto& test) { return test.param.name; });

TEST_F(SurveyTest, DoneWaitsForThePointThatIsBeingLogged) {
  for (const auto& [mode, kind] : {std::pair{ReceiverMode::RealTime, SurveyKind::LoggingPoint},
                                   std::pair{ReceiverMode::Navigation, SurveyKind::StopAndGo}}) {
    WriteSettings(setting::PointName, "0001");
    StartSurvey(mode, kind);
    screen.Choose("Log");
    Stand(3s);
    screen.Choose("Done");
    Dismiss("Please wait");
    screen.ExpectTexts({"Logging..."});
    screen.Press(Key::Escape);
    Stand(14s);
    EXPECT_FALSE(screen.Shows("Please wait"));
    EXPECT_EQ(ReadSettings(setting::PointName), "0002");
    Choose({"Log", "Cancel", "Done"});
    screen.TapText("Yes");
    EXPECT_FALSE(TheSurveyState().sessionOpen);
  }
}

TEST_F(SurveyTest, DoneWaitsForNoPointWithoutItsAntenna) {
  StartSurvey(ReceiverMode::Navigation, SurveyKind::StopAndGo);
  screen.Choose("Log");
  Stand(3s);
  screen.Choose("Done");
  SetExternalAntennaConnected(false);
  screen.Advance(1s);
  EXPECT_FALSE(screen.Shows("Please wait"));
  EndSurvey();
  EXPECT_FALSE(TheSurveyState().sessionOpen);
}

TEST_F(SurveyTest, EachPointWithoutTheFixThatTheSurveyHadIsReported) {
  SetMode(ReceiverMode::RealTime, SurveyKind::LoggingPoint);
  Solve(SolutionIndicator::Differential);
  Run(CommandId::SurveySettings);
  screen.Choose("Start");
  const auto logAPoint = [this] {
    screen.Press(Key::Survey);
    Stand(16s, SolutionIndicator::Differential);
  };
  logAPoint();
  screen.ExpectTexts({"Log (1)", "0001 DGPS"});
  EXPECT_FALSE(screen.Shows("Loss of lock")) << "it may be meant to be without RTK";
  Stand(1s);
  Stand(1s, SolutionIndicator::Differential);
  for (const std::string_view told : {"0002: DGPS", "0003: DGPS"}) {
    logAPoint();
    Dismiss(told);
  }
}

TEST_F(SurveyTest, AutomaticPointsComeAtTheIntervalUntilThePause) {
  SetMode(ReceiverMode::RealTime, SurveyKind::Kinematic);
  Run(CommandId::SurveySettings);
  Enter("Interval (sec)", "002");
  screen.Choose("Start");
  Stand(4s);
  screen.Choose("Log");
  Stand(6s);
  screen.Choose("Pause");
  Stand(4s);
  EXPECT_EQ(TheVectorFile().RecordCount(), 3);
  EXPECT_EQ(ReadSettings(setting::PointName), "0004");
}

TEST_F(SurveyTest, StakeoutNamesTheWayToTheWaypoint) {
  WaypointRecord peg{.name = "PEG", .position = {kHere.latLon.latitude - ToRadians(0.000005), kHere.latLon.longitude}};
  peg.altitude = 59.5f - static_cast<float>(ComputeAntennaVerticalHeight());
  ASSERT_TRUE(AddWaypoint(peg));
  AddTestWaypoint("AFAR", Offset(kHere.latLon, 500, 0));
  StartSurvey(ReceiverMode::RealTime, SurveyKind::Stakeout);
  screen.Choose("Stakeout to");
  EXPECT_THAT(screen.ListRows(), ElementsAre("PEG", "AFAR")) << "the nearest first";
  screen.Choose("PEG");
  screen.Refresh();
  screen.ExpectTexts({"South", "0.556m", "Cut", "0.500m"});

  screen.Press(Key::NextPage);
  screen.Refresh(2);
  ASSERT_TRUE(screen.Front<StakeoutCompassPage>()) << "asked for, the compass stays however near the target is";
  screen.Press(Key::Survey);
  EXPECT_TRUE(screen.Front<SurveySessionScreen>());
}

TEST_F(SurveyTest, InitialisationWaitsForAFixAndAsksBeforeGivingUp) {
  SetMode(ReceiverMode::RealTime);
  Run(CommandId::InitializeRtk);
  screen.Choose("Known Point");
  Dismiss("not found");
  Solve(SolutionIndicator::RtkFloat);
  screen.Choose("On the Fly");
  Stand(3s, SolutionIndicator::RtkFloat);
  screen.Press({Key::Escape, Key::Enter});
  screen.ExpectTexts({"Float"});
  Stand(2s);
  Dismiss("completed");

  Run(CommandId::InitializeRtk);
  Choose({"Interval", "120 sec"});
  EXPECT_EQ(ReceiverRequests::Instance().engineResetInterval, 120);
}

TEST_F(SurveyTest, AKnownPointFarFromThePositionIsAskedAboutHoweverPoorThatIs) {
  SetMode(ReceiverMode::RealTime);
  struct Case {
    double sigma, metresOff;
    bool isAsked;
  };
  for (const auto& [sigma, metresOff, isAsked] :
       {Case{0.01, 0.2, false}, Case{0.01, 0.4, true}, Case{2, 1.4, false}, Case{2, 2, true}}) {
    engine::SolutionRecord solution = MakeSolution(kHere, SolutionIndicator::RtkFloat);
    solution.posRmsH = solution.posRmsV = sigma;
    SolutionIntake::Instance().Accept(solution);
    const double height = kHere.height - ComputeAntennaVerticalHeight() - metresOff;
    ASSERT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{kHere.latLon, static_cast<float>(height)}}));
    Run(CommandId::InitializeRtk);
    Choose({"Known Point", "PIL1", "Start"});
    EXPECT_EQ(screen.Shows("from GPS fix"), isAsked) << metresOff << " m off, with a sigma of " << sigma;
    screen.Press(Key::Escape, 3);
  }
}

TEST_F(SurveyTest, TheProgramEndsASiteUnderWayOnlyWithConsent) {
  StartSurvey(ReceiverMode::PostProcessing, SurveyKind::Static);
  Stand(3s);
  for (int i = 0; i < 2; ++i) Run(CommandId::Exit);  // As when the window is closed again before the answer
  Dismiss("the current file?");
  EXPECT_TRUE(screen.Front<SurveySessionScreen>() && TheSurveyState().occupying);
  Run(CommandId::Exit);
  screen.TapText("Yes");
  EXPECT_TRUE(screen.HasEnded());
}

TEST_F(SurveyTest, ControlPointsAreAddedPlacedAndDeleted) {
  SetMode(ReceiverMode::RealTime);
  Run(CommandId::SurveySettings);
  screen.Choose("Control Points");
  Enter("New", "p1");
  Enter("Description", "Pillar");
  Solve(SolutionIndicator::Autonomous);
  screen.Choose("Enter Coordinates");
  WriteSettings(setting::PrimaryDatum, 70);  // Tokyo, on which a new height moves the place by centimetres
  Enter("Ellipsoidal Elevation", "58");
  Dismiss("not Fixed");
  screen.ExpectTexts({"+58.000m"});
  WriteSettings(setting::PrimaryDatum, kWgs84DatumIndex);
  EXPECT_EQ(GetControlPoint("P100"), (ControlPointRecord{"P100", "Pillar", std::nullopt}));
  Solve();
  screen.Choose("Current Position");
  Enter("Ellipsoidal Elevation", "+00012345");
  EXPECT_NEAR(GetControlPoint("P100").value().mark.value().height, 12.345, 1e-4);
  EXPECT_NEAR(GetControlPoint("P100")->mark->latLon.latitude, kHere.latLon.latitude, 1e-10);

  screen.Press(Key::Escape);
  Choose({"P100", "Delete"});
  screen.TapText("Yes");
  EXPECT_THAT(screen.ListRows(), ElementsAre("New"));
}

TEST_F(SurveyTest, TheBaseStandsOverAControlPointOrWhereItIsAndRunsUntilStopped) {
  ASSERT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{kHere.latLon, 55}}));
  SetMode(ReceiverMode::RealTime);
  OpenBaseStation();
  Choose({"Control Point", "PIL1", "Start", "Close"});
  EXPECT_EQ(TheBaseOutput().Mark().value().height, 55);
  EXPECT_FALSE(shell.IsOffered(CommandId::InitializeRtk));
  Run(CommandId::Exit);
  Dismiss("Close Base Station?");
  EXPECT_TRUE(TheBaseOutput().IsRunning());

  Run(CommandId::SurveySettings);
  screen.ExpectTexts({"Base Station Status", "PIL1"});
  screen.Choose("Stop");
  screen.TapText("Yes");
  EXPECT_FALSE(TheBaseOutput().IsRunning() || TheRawDataRecorder().IsRecording());

  Run(CommandId::BaseStation);
  Enter("Antenna Height", "02");
  Choose({"Current Position", "Start"});
  EXPECT_NEAR(AntennaPositionOver(TheBaseOutput().Mark().value()).height, kHere.height, 1e-4);
}

/// Walks by the rows' places, which are the same in all languages.
class SurveyLayoutTest : public SurveyTest, public testing::WithParamInterface<int> {
 protected:
  SurveyLayoutTest() {
    WriteSettings(setting::Language, GetParam());
    screen.Do(ApplyLanguageSetting);
    WriteSettings(setting::AltitudeUnit, AltitudeUnit::Feet);  // The longer figures.
    WriteSettings(setting::AntennaHeight, 1.875);
    WriteSettings(setting::SiteDescription, "Boundary stone, north");
    EXPECT_TRUE(StoreControlPoint({"PIL1", "Boundary stone, north", kHere}) && AddSiteDescription("Kerb"));
  }

  void Check(std::string_view name) {
    screen.ExpectTidy("survey-" + std::to_string(GetParam()) + "-" + std::string(name));
  }

  void OpenRow(int row) {
    screen.Press(Key::Home);
    screen.Press(Key::Down, row);
    screen.Press(Key::Enter);
  }

  /// The form from top to bottom, and what each of its rows from `firstRow` on opens.
  void CheckForm(const std::string& name, int firstRow = 1) {
    const KitWindow* const form = screen.Front<FormScreen>();
    Check(name);
    for (int row = firstRow; row < std::ssize(screen.ListRows()); ++row) {
      OpenRow(row);
      Check(name + "-" + std::to_string(row));
      if (screen.Front<KitWindow>() != form) screen.Press(Key::Escape);
      Check(name + "-end");
    }
  }

  void CloseAll() {
    screen.Do([] { TheDesktop().DestroyWindows(); });
  }
};

TEST_P(SurveyLayoutTest, Surveys) {
  AddTestWaypoint("PEG", kHere.latLon);
  WriteSettings(setting::SurveyOption, static_cast<int>(SurveyStart::KnownPoint));
  for (const bool realTime : {false, true}) {
    for (const SurveyKindNames& names : SurveyKindsOf(realTime)) {
      const std::string name = (realTime ? "rt" : "pp") + std::to_string(static_cast<int>(names.kind));
      WriteSettings(setting::PointName, "PIL1");
      SetMode(realTime ? ReceiverMode::RealTime : ReceiverMode::PostProcessing, names.kind);
      Run(CommandId::SurveySettings);
      if (names.kind == SurveyKind::Kinematic) CheckForm(name + "-settings");
      OpenRow(0);
      Check(name);
      if (names.kind == SurveyKind::Stakeout) {
        screen.Press({Key::Enter, Key::Enter, Key::NextPage});
        Check("stakeout");
      }
      screen.Press(Key::Survey);
      Check(name + "-logging");
      if (realTime && names.kind == SurveyKind::Kinematic) {
        for (int i = 0; i < 1000; ++i) {
          ASSERT_TRUE(TheVectorFile().LogVectorPoint(MakeSolution(kHere, SolutionIndicator::Autonomous)));
        }
        Check("points");
      }
      screen.Press(Key::Escape);
      Check("close");
      CloseAll();
    }
  }
}

TEST_P(SurveyLayoutTest, BaseInitialisationAndControlPoints) {
  SetMode(ReceiverMode::RealTime);
  Run(CommandId::InitializeRtk);
  Check("init");
  OpenRow(1);
  screen.Press(Key::Enter);
  Check("init-known");
  OpenRow(3);
  CheckForm("antenna", 0);
  screen.Press(Key::Escape);
  OpenRow(0);
  Check("init-progress");
  screen.Press(Key::Escape);
  Check("init-cancel");
  CloseAll();

  Run(CommandId::SurveySettings);
  screen.Press({Key::End, Key::Enter});
  OpenRow(1);
  CheckForm("point", 0);
  CloseAll();

  OpenBaseStation();
  CheckForm("base");
  OpenRow(0);
  ASSERT_TRUE(screen.Front<BaseStationStatusScreen>());
  Check("base-status");
  TheBaseOutput().StopBaseCorrectionOutput();
  CloseAll();

  ASSERT_TRUE(StoreControlPoint({"WWW1", "", std::nullopt}));
  WriteSettings(setting::PointName, "WWW1");
  OpenBaseStation();
  OpenRow(0);
  Check("base-without-position");
  CloseAll();

  Run(CommandId::SurveySettings);
  screen.Press({Key::End, Key::Enter});
  for (const int row : {3, 1, 1}) OpenRow(row);
  for (const std::string_view line : {"434407.5", "0072513.5"}) {
    screen.Type(line);
    screen.Press(Key::Enter);
  }
  screen.Press(Key::Escape);
  Check("point-without-elevation");
}

INSTANTIATE_TEST_SUITE_P(Languages, SurveyLayoutTest, testing::Range(0, static_cast<int>(Language::Custom)));

}  // namespace
}  // namespace plotvista::test
