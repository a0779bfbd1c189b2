// What a base station and a control point take for their position, by keys alone.

#include <gmock/gmock.h>

#include "base/text.h"
#include "core/geodesy/ellipsoid.h"
#include "jobs/logging/job_store.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "survey/base_station_screens.h"
#include "survey/survey_session_screen.h"
#include "surveydata/control_points.h"
#include "tests/scenario/fed_unit.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/storage/bad_sectors.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using engine::SolutionIndicator;

constexpr float kHeight = 60;

class BaseStationTest : public testing::Test, protected FedUnit {
 protected:
  BaseStationTest() {
    WithStoredData([] {
      WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
      WriteSettings(setting::GpsFixAlarmOn, false);
      WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
      EXPECT_TRUE(StoreControlPoint({"PIL1", "Pillar", GeodeticPosition{At(12, 16), 55}}));
    });
  }

  void Begin() {
    StartAtPage();
    SetExternalAntennaConnected(true);
    StandAt({At(0, 0), kHeight}, 2s, SolutionIndicator::Autonomous);
  }

  void ExpectMessage(std::string_view text) {
    Screen().ExpectTexts({text});
    Screen().Press(Key::Enter);
  }

  void MakeAControlPointWithoutElevation() {
    EnterControlPoint("NEW1", {"434407.5", "0072513.5"});
    Screen().Press(Key::Escape);
    Screen().ExpectTexts({"No elevation typed"});
  }

  void StopTheBase() {
    Choose({"Stop"});
    AnswerYes();
  }

  void LogTwoPoints() {
    Screen().Press(Key::Survey);
    Choose({"Start"});
    for (int point = 0; point < 2; ++point) {
      Screen().Press(Key::Survey);
      StandAt({At(0, 0), kHeight}, 4s);
    }
    Screen().Press(Key::Escape);
    AnswerYes();
  }

  void StartABaseAt(std::string_view site) {
    OpenFromMenu("Base Station");
    Enter("Site ID", {site});
    Choose({"Start"});
    Screen().Press(Key::Enter);
    ASSERT_TRUE(TheBaseOutput().IsRunning());
  }

  void BeginWithABaseThatStoodOverThePillar() {
    Begin();
    OpenFromMenu("Base Station");
    Choose({"Control Point", "PIL1", "Start"});
    StopTheBase();
  }

  /// Those of all surveys, in their order.
  std::vector<std::string> PointsInTheOffice() {
    std::set<std::filesystem::path> files;
    for (const auto& file : std::filesystem::directory_iterator(PathOf(""))) {
      if (file.path().filename().string().starts_with("O1234")) files.insert(file.path());
    }
    std::vector<std::string> points;
    for (const auto& file : files) {
      for (const OfficeVector& point : ReadVectorFileInTheOffice(file, Ending::PerhapsCut).points) {
        points.push_back(point.siteId + ' ' + point.description);
      }
    }
    return points;
  }

  /// From a page and back to it.
  void StartSimulator() {
    OpenFromMenu("Setup");
    Choose({"Simulate", "Simulate", "User"});
    AnswerYes();
    LeaveForms();
  }

  void LeaveForms() {
    while (Screen().Front<FormScreen>()) Screen().Press(Key::Escape);
  }
};

TEST_F(BaseStationTest, NothingIsSurveyedFromASimulatedPosition) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  StartSimulator();
  Screen().Advance(5s);

  OpenFromMenu("Base Station");
  Choose({"Start"});
  ExpectMessage("Simulate");
  EXPECT_FALSE(TheBaseOutput().IsRunning());
  LeaveForms();

  Screen().Press(Key::Survey);
  Choose({"Start"});
  ExpectMessage("Simulate");
  EXPECT_FALSE(Screen().Front<SurveySessionScreen>() || TheRawDataRecorder().IsRecording());
  Choose({"Control Points", "PIL1", "Current Position"});
  AnswerYes();
  ExpectMessage("Simulate");
  LeaveForms();

  NewJob("Real-time");
  Choose({"Str Light"});
  ExpectMessage("Simulate");
  OpenFromMenu("Close Job");
  EXPECT_TRUE(ReadJobInTheOffice(PathOf("JOB1.QPJ")).empty());

  Change({"Simulate", "Simulate", "Off"});
  OpenFromMenu("Base Station");
  Choose({"Start"});
  ExpectMessage("not computed");
  LeaveForms();
  StartAtPage();
  EXPECT_EQ(GetControlPoint("PIL1").value().mark.value().height, 55);
}

TEST_F(BaseStationTest, TheSimulatorDoesNotStartDuringASurveyOrOnABase) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  const auto tryToSimulate = [&] {
    OpenFromMenu("Setup");
    Choose({"Simulate", "Simulate", "Auto"});
    Screen().ExpectTidy("simulator-refused");
    ExpectMessage("during a survey");
    EXPECT_FALSE(HasStatus(Status::SimulatorRunning));
  };
  OpenFromMenu("Base Station");
  Choose({"Start", "Close"});
  tryToSimulate();
  LeaveForms();
  OpenFromMenu("Base Station");
  StopTheBase();

  NewJob("Real-time");
  Choose({"Road"});
  tryToSimulate();
  LeaveForms();
  OpenFromMenu("Close Job");

  Screen().Press(Key::Survey);
  Choose({"Start"});
  Screen().Press(Key::NextPage);
  tryToSimulate();
}

TEST_F(BaseStationTest, StandsWhereTheFormSaysAndKeepsItForTheNextStart) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  OpenFromMenu("Base Station");
  Enter("Site ID", {"PIL1"});
  Screen().Press(Key::Enter);  // Yes is offered.
  Choose({"Interval", "5 sec", "Start"});
  Screen().ExpectTexts({"PIL1", "55.000m"});
  Screen().ExpectTidy("base-on-control-point");
  StopTheBase();

  OpenFromMenu("Base Station");
  Screen().ExpectTexts({"55.0", "5 sec"});
  Choose({"Start"});
  Screen().ExpectTexts({"55.000m"});
}

TEST_F(BaseStationTest, StartsFarFromItsFixOnlyWithConsent) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  const struct {
    const char* id;
    GeodeticPosition mark;
    const char* way;
  } cases[] = {{"TRIG", {At(600, 0), 60}, "0.60km"},
               {"LAST", {At(60, 0), 60}, "59.9"},  // Where the base stood yesterday.
               {"SEA1", {At(0, 0), 12}, "47.9"}};  // With its height above sea level.
  WithStoredData([&] {
    for (const auto& [id, mark, way] : cases) EXPECT_TRUE(StoreControlPoint({id, "", mark}));
  });
  Begin();
  for (const auto& [id, mark, way] : cases) {
    SCOPED_TRACE(id);
    OpenFromMenu("Base Station");
    Choose({"Control Point", id, "Start"});
    Screen().ExpectTidy("base-far-from-fix");
    ExpectMessage(way);
    EXPECT_FALSE(TheBaseOutput().IsRunning()) << "the offered answer is No";
    Choose({"Start"});
    AnswerYes();
    EXPECT_TRUE(TheBaseOutput().IsRunning());
    StopTheBase();
  }
}

TEST_F(BaseStationTest, StandsOnTheSamePointAfterEveryRestart) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  OpenFromMenu("Base Station");
  Choose({"Control Point", "PIL1", "Start"});
  const auto expectPointAfterRestart = [&](std::string_view site, float height) {
    Begin();
    OpenFromMenu("Base Station");
    Screen().ExpectTexts({site, Format("%.1f", height), "Off"});
    Choose({"Start"});
    EXPECT_EQ(TheBaseOutput().Mark().value().height, height);
  };
  Screen().Advance(3s);
  expectPointAfterRestart("PIL1", 55);
  Kill();
  expectPointAfterRestart("PIL1", 55);

  StopTheBase();
  OpenFromMenu("Base Station");
  Enter("Site ID", {"0007"});
  Enter("Position", {"434406.5", "0072512.5"});
  Enter("Ellipsoidal Elevation", {"+00057500"});
  Choose({"Start"});
  Kill();
  expectPointAfterRestart("0007", 57.5);
}

TEST_F(BaseStationTest, ReplacesTheCoordinatesOfAControlPointOnlyWithConsent) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  OpenFromMenu("Base Station");
  Enter("Site ID", {"0007"});
  for (const char* const time : {"first", "the same again"}) {
    SCOPED_TRACE(time);
    Enter("Position", {"434406.5", "0072512.5"});
    Enter("Ellipsoidal Elevation", {"+00057500"});
    Choose({"Start"});
    ASSERT_TRUE(TheBaseOutput().IsRunning());
    StopTheBase();
    OpenFromMenu("Base Station");
  }

  const auto expectQuestion = [this] {
    Screen().ExpectTidy("control-point-replaced");
    ExpectMessage("Control Point 0007 already exist. Replace it?");
    EXPECT_EQ(GetControlPoint("0007").value().mark.value().height, 57.5) << "the offered answer is No";
  };
  Enter("Ellipsoidal Elevation", {"+00057501"});
  Choose({"Start"});
  expectQuestion();
  EXPECT_FALSE(TheBaseOutput().IsRunning());
  LeaveForms();
  Screen().Press(Key::Survey);
  Choose({"Control Points", "0007", "Current Position"});
  expectQuestion();
}

TEST_F(BaseStationTest, TheBaseStaysOnItsSiteWhileSurveysGoOnFromTheirOwn) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  BeginWithABaseThatStoodOverThePillar();

  Screen().Press(Key::Survey);
  Choose({"Start"});
  Screen().Press(Key::Survey);
  StandAt({At(0, 0), kHeight}, 4s);
  Screen().ExpectTexts({"0001 Fixed", "0002"});
  Screen().Press(Key::Escape);
  AnswerYes();

  for (const bool restarts : {true, false}) {
    SCOPED_TRACE(restarts ? "after a restart" : "at once");
    if (restarts) {
      Kill();
      Begin();
    }
    OpenFromMenu("Base Station");
    Screen().ExpectTexts({"PIL1", "+55.000m"});
    LeaveForms();
    EXPECT_EQ(ReadSettings(setting::PointName), "0002");
  }
  OpenFromMenu("Base Station");
  Choose({"Start"});
  Kill();
  Begin();
  Screen().Press(Key::Survey);
  Screen().ExpectTexts({"0002"});
  LeaveForms();

  OpenFromMenu("Base Station");
  Enter("Site ID", {"NEW7"});
  Screen().ExpectTexts({"NEW7", "+59.931m"});
  Choose({"Start"});
  Screen().Press(Key::Escape);
  EXPECT_EQ(TheBaseOutput().Mark().value().height, kHeight - 0.069F) << "not that of PIL1";
}

TEST_F(BaseStationTest, ANewSiteHasNotThePositionOfADeletedControlPoint) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  BeginWithABaseThatStoodOverThePillar();
  OpenFromMenu("Setup");
  Choose({"Clear Memory", "Control Points"});
  AnswerYes();
  LeaveForms();
  OpenFromMenu("Base Station");
  Enter("Site ID", {"NEW7"});
  Screen().ExpectTexts({"NEW7", "+59.931m"});
}

TEST_F(BaseStationTest, SharesNoSiteWithASurvey) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  Begin();
  OpenFromMenu("Base Station");
  LeaveForms();
  Screen().Press(Key::Survey);
  Choose({"Start"});
  Screen().Press(Key::Survey);
  StandAt({At(0, 0), kHeight}, 4s);
  Screen().ExpectTexts({"0001 Fixed"});
  Screen().Press(Key::Escape);
  AnswerYes();

  OpenFromMenu("Base Station");
  Screen().ExpectTexts({"0002"});
  Choose({"Start"});
  Kill();
  Begin();
  Screen().Press(Key::Survey);
  Screen().ExpectTexts({"0003"});

  Enter("Site ID", {"C1"});
  Screen().Press(Key::Escape);
  Exit();
  Begin();
  Screen().Press(Key::Survey);
  Choose({"Recording interval", "5 sec"});
  Screen().Press(Key::Escape);
  Kill();
  Begin();
  Screen().Press(Key::Survey);
  Screen().ExpectTexts({"C100", "5 sec"});
}

TEST_F(BaseStationTest, ASurveyGoesOnWithItsOwnSitesAfterACheckOnAControlPoint) {
  WithStoredData([] {
    WriteSettings(setting::TimeOnSite, 2);
    EXPECT_TRUE(StoreControlPoint({"0003", "An earlier base", GeodeticPosition{At(60, 40), 55}}));
  });
  const auto goToPillar = [this] {
    Enter("Site ID", {"PIL1"});
    Screen().Press({Key::Enter, Key::Escape});
  };
  const auto logPoint = [this] {
    Screen().Press(Key::Survey);
    StandAt({At(0, 0), kHeight}, 4s);
  };
  Begin();
  Screen().Press(Key::Survey);
  Choose({"Start"});
  logPoint();
  Choose({"Survey Settings"});
  goToPillar();
  for (int point = 0; point < 3; ++point) logPoint();
  AcknowledgeAlarms();
  Choose({"Survey Settings"});
  goToPillar();
  Kill();
  Begin();
  Screen().Press(Key::Survey);
  Choose({"Start"});
  for (int point = 0; point < 2; ++point) logPoint();
  Exit();

  EXPECT_THAT(PointsInTheOffice(),
              testing::ElementsAre("0001 ", "PIL1 Pillar", "0002 ", "0004 ", "PIL1 Pillar", "0005 "));
}

TEST_F(BaseStationTest, ASurveyRepeatsNoSiteAfterAStartWithoutTheRegistry) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  Begin();
  LogTwoPoints();
  StartABaseAt("0001");
  Kill();
  {
    const BadSectors broken("registry.ini");
    Begin();
  }
  ExpectMessage("registry.ini");
  LogTwoPoints();
  Exit();
  EXPECT_THAT(PointsInTheOffice(), testing::ElementsAre("0001 ", "0002 ", "0003 ", "0004 "));
}

TEST_F(BaseStationTest, ASurveyBeginsWithTheTypedSiteAlsoAfterAStartAsABase) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  Begin();
  LogTwoPoints();
  Screen().Press(Key::Survey);
  Enter("Site ID", {"0001"});
  LeaveForms();
  StartABaseAt("BASE");
  Exit();
  Begin();
  LogTwoPoints();
  Exit();
  EXPECT_THAT(PointsInTheOffice(), testing::ElementsAre("0001 ", "0002 ", "0001 ", "0002 "));
}

TEST_F(BaseStationTest, APointHasAControlPointsIdOnlyIfTheUserHasChosenIt) {
  WithStoredData([] {
    for (const std::string_view id : {"0001", "0003"}) {
      EXPECT_TRUE(StoreControlPoint({id, "An earlier base", GeodeticPosition{At(60, 40), 55}}));
    }
    WriteSettings(setting::SurveyKind, SurveyKind::Kinematic);
    WriteSettings(setting::LogIntervalTime, 2);
  });
  Begin();
  Screen().Press(Key::Survey);
  Choose({"Start", "Log"});
  StandAt({At(0, 0), kHeight}, 6s);
  Screen().Press(Key::Escape);
  AnswerYes();
  Exit();
  EXPECT_THAT(PointsInTheOffice(), testing::ElementsAre("0002 ", "0004 ", "0005 "));
}

TEST_F(BaseStationTest, ATypedSiteBecomesAControlPointAlsoAfterARestart) {
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  Begin();
  Screen().Press(Key::Survey);
  Enter("Site ID", {"GATE"});
  Kill();
  Begin();
  Screen().Press(Key::Survey);
  Choose({"Start"});
  Screen().Press(Key::Survey);
  StandAt({At(0, 0), kHeight}, 4s);
  ASSERT_TRUE(GetControlPoint("GATE"));
  EXPECT_NEAR(GetControlPoint("GATE")->mark.value().height, kHeight, 0.1);
}

TEST_F(BaseStationTest, ASurveyMayCheckThePointThatTheBaseStoodOn) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  WithStoredData([] { WriteSettings(setting::TimeOnSite, 2); });
  BeginWithABaseThatStoodOverThePillar();
  const auto chooseThePillar = [this] {
    Screen().Press(Key::Survey);
    Enter("Site ID", {"PIL1"});
    Screen().Press(Key::Enter);
    LeaveForms();
  };
  chooseThePillar();
  Screen().Press(Key::Survey);
  Choose({"Start"});
  for (const char* point : {"PIL1 Fixed", "0001 Fixed", "0002 Fixed"}) {
    Screen().Press(Key::Survey);
    StandAt({At(0, 0), kHeight}, 4s);
    Screen().ExpectTexts({point});
  }
  Screen().Press(Key::Escape);
  AnswerYes();

  chooseThePillar();
  OpenFromMenu("Base Station");
  LeaveForms();
  LogTwoPoints();
  OpenFromMenu("Base Station");
  Screen().ExpectTexts({"PIL1", "+55.000m"});
}

TEST_F(BaseStationTest, APointFromTheOfficeIsFoundByItsShortId) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  WithStoredData([] {
    EXPECT_TRUE(StoreControlPoint({"BM10", "Gate", GeodeticPosition{At(20, 0), 57}}));
    EXPECT_TRUE(StoreControlPoint({"BM1", "Bench mark", GeodeticPosition{At(10, 0), 56}}));
    EXPECT_TRUE(StoreControlPoint({"12", "Peg", std::nullopt}));
  });
  Begin();
  Screen().Press(Key::Survey);
  Enter("Site ID", {"12"});
  ExpectMessage("already exists");
  LeaveForms();
  OpenFromMenu("Base Station");
  Enter("Site ID", {"bm1"});
  ExpectMessage("already exists");
  Choose({"Start"});
  EXPECT_EQ(TheBaseOutput().Mark().value().height, 56);

  Kill();
  Begin();
  Screen().Press(Key::Survey);
  EXPECT_EQ(ReadSettings(setting::PointName), "12");
}

TEST_F(BaseStationTest, EndsWithOtherThingsOnlyWithConsent) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  NewJob("Real-time");
  Screen().Press(Key::NextPage);
  InstallBuiltMap(ContainerSlot::Detail);
  std::filesystem::copy_file(PathOf("detail00.imi"), PathOf("JOB1.IMI"));
  Begin();
  OpenFromMenu("Base Station");
  Choose({"Start", "Close"});
  OpenFromMenu("Open Job");
  Choose({"JOB1.QPJ"});
  ASSERT_TRUE(IsRunning());
  EXPECT_TRUE(JobStore::Instance().IsJobOpen() && TheBaseOutput().IsRunning());

  Screen().Press(Key::NextPage);
  const auto chooseMap = [this] {
    OpenFromMenu("Setup");
    Choose({"Select Map", "Detail Map", "Detail Map Off"});
  };
  const auto clearMemory = [this] {
    OpenFromMenu("Setup");
    Choose({"Clear Memory", "All"});
    AnswerYes();
  };
  const auto chooseMode = [this] {
    OpenFromMenu("Receiver Mode");
    Choose({"Receiver Mode", "Navigate"});
  };
  for (const std::function<void()>& end : {std::function<void()>(chooseMap), {clearMemory}, {chooseMode}}) {
    end();
    Screen().ExpectTidy("base-to-be-closed");
    ExpectMessage("Close Base Station?");
    ASSERT_TRUE(IsRunning()) << "the offered answer is No";
    EXPECT_TRUE(TheBaseOutput().IsRunning());
    LeaveForms();
  }
  chooseMap();
  AnswerYes();
  EXPECT_FALSE(IsRunning());
}

TEST_F(BaseStationTest, StopsAloudWhenItIsCarriedOffButNotForAPoorFix) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  OpenFromMenu("Base Station");
  Choose({"Control Point", "PIL1", "Start"});
  const auto findItself = [this](double metresOff, double sigma, double speed, std::chrono::minutes time = 0min) {
    engine::SolutionRecord solution = MakeSolution({At(0, metresOff), kHeight}, SolutionIndicator::Autonomous);
    solution.posRmsH = sigma;
    solution.speedOverGround = speed;
    SolutionIntake::Instance().Accept(solution);
    Screen().Advance(time + 1s);
  };
  const struct {
    const char* why;
    double metresOff, sigma, speed;
    std::chrono::minutes time;
  } good[] = {{"somebody pushed it aside", 45, 2, 1.2, 0min},
              {"few satellites", 300, 100, 1.2, 0min},
              {"echoes in a street", 90, 3, 0.1, 4min}};
  for (const auto& [why, metresOff, sigma, speed, time] : good) {
    findItself(metresOff, sigma, speed, time);
    EXPECT_TRUE(TheBaseOutput().IsRunning()) << why;
    findItself(5, 2, 0);
  }
  StandAt({At(0, 0), kHeight + 80});
  EXPECT_TRUE(TheBaseOutput().IsRunning()) << "heights are poor";

  findItself(70, 2, 1.2);
  EXPECT_FALSE(TheBaseOutput().IsRunning() || TheRawDataRecorder().IsRecording());
  ASSERT_TRUE(Screen().AdvanceUntil([this] { return Screen().Shows("moved"); }, 20s));
  Screen().ExpectTidy("base-carried-off");
  AcknowledgeAlarms();
  EXPECT_FALSE(Screen().Front<BaseStationStatusScreen>());
  findItself(90, 2, 0);
  OpenFromMenu("Base Station");
  Choose({"Start"});
  ExpectMessage("from GPS fix");
  Choose({"Start"});
  AnswerYes();

  findItself(16, 2, 0, 6min);
  EXPECT_TRUE(TheBaseOutput().IsRunning()) << "it is on its mark, and the fix at the start was poor";
  findItself(200, 2, 0, 6min);  // Its antenna was off on the way.
  EXPECT_FALSE(TheBaseOutput().IsRunning());
}

TEST_F(BaseStationTest, NeedsAPortToSendOnAndShowsWhenItIsGone) {
  Begin();
  OpenFromMenu("Base Station");
  Choose({"Start"});
  ExpectMessage("no data port COM1: under");
  EXPECT_FALSE(TheBaseOutput().IsRunning());
  LeaveForms();

  std::optional<PseudoTerminal> radio = PlugInDataPort(kLinkPortName);
  Begin();
  OpenFromMenu("Base Station");
  Choose({"Start"});
  for (int time = 1; time <= 2; ++time) {
    EXPECT_TRUE(Eventually([this] { return Screen().Shows("COM1:"); }));
    radio.reset();
    EXPECT_TRUE(Eventually([this] { return !Screen().Shows("COM1:"); }));
    radio.emplace(PlugIn(kLinkPortName));
  }
  AcknowledgeAlarms();
  LeaveForms();

  OpenFromMenu("Setup");
  Choose({"Clear Memory", "Reset default"});
  AnswerYes();
  ExpectMessage("in progress");
  EXPECT_TRUE(TheBaseOutput().IsRunning());
}

TEST_F(BaseStationTest, LeavesItsPortAtTheSpeedThatAHostExpects) {
  const PseudoTerminal cable = PlugInDataPort(kLinkPortName);
  Begin();
  ASSERT_TRUE(Registry::Instance().Write(kRadioConfigurationKey, "RadioBaud", "38400"));
  OpenFromMenu("Base Station");
  Choose({"Start"});
  EXPECT_EQ(cable.BaudRate(), 38400);
  StopTheBase();
  EXPECT_EQ(cable.BaudRate(), 9600);
}

TEST_F(BaseStationTest, ShowsWhetherItsRadioIsThere) {
  std::optional<PseudoTerminal> radio(PlugInDataPort(kLinkPortName));
  Begin();
  OpenFromMenu("Base Station");
  Choose({"Start"});
  Screen().ExpectTexts({"COM1:"});
  Screen().ExpectTidy("base-with-radio");

  // A host has come in the radio's place.
  ASSERT_TRUE(radio->Write(AsBytes("$PQVWCMD,FIL,DOWNLOAD,MEMORY.DAT,1*52\r\n"), std::chrono::seconds(1)));
  EXPECT_TRUE(AdvanceUntil([this] { return !Screen().Shows("COM1:"); }));
  AcknowledgeAlarms();
  EXPECT_FALSE(Screen().Shows("COM1:"));
  ASSERT_TRUE(radio->Write(AsBytes("\x18\x18"), std::chrono::seconds(1)));
  EXPECT_TRUE(AdvanceUntil([this] { return Screen().Shows("COM1:"); }));

  radio.reset();
  EXPECT_TRUE(Eventually([this] { return !Screen().Shows("COM1:"); }));
  Screen().ExpectTidy("base-without-radio");
}

TEST_F(BaseStationTest, APositionThatIsNotFixedBecomesAControlPointOnlyWithConsent) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  using enum SolutionIndicator;
  for (const auto& [id, indicator] : {std::pair{"NEW1", Autonomous},
                                      {"NEW2", Sbas},
                                      {"NEW3", Differential},
                                      {"NEW4", RtkFloat},
                                      {"NEW5", RtkFixed}}) {
    SCOPED_TRACE(id);
    StandAt({At(0, 0), kHeight}, 1s, indicator);
    Screen().Press(Key::Survey);
    Choose({"Control Points"});
    Enter("New", {id});
    Choose({"Current Position"});
    if (indicator != RtkFixed) {
      Screen().ExpectTidy("control-point-not-fixed");
      ExpectMessage("not Fixed");
    }
    LeaveForms();
    EXPECT_EQ(GetControlPoint(id).value().mark.has_value(), indicator == RtkFixed) << "the offered answer is No";
  }

  StandAt({At(3, 4), kHeight}, 1s, Autonomous);
  const std::initializer_list<std::string_view> place{"434406.5", "0072512.5"}, elevation{"55"};
  OpenFromMenu("Base Station");
  Enter("Site ID", {"NEW6"});
  Choose({"Start"});
  ExpectMessage("not Fixed");
  EXPECT_TRUE(TheBaseOutput().IsRunning());
  EXPECT_FALSE(GetControlPoint("NEW6").value().mark);
  StopTheBase();
  const struct {
    std::string_view id, row;
    std::initializer_list<std::string_view> typed;
  } cases[] = {{"NEW7", "Current Position", {}},  // "Off" offers it to be typed over.
               {"NEW8", "Position", place},
               {"NEW9", "Ellipsoidal Elevation", elevation}};
  for (const auto& [id, row, typed] : cases) {
    SCOPED_TRACE(id);
    OpenFromMenu("Base Station");
    Enter("Site ID", {id});
    Enter(row, typed);
    for (const int start : {1, 2}) {
      SCOPED_TRACE(start);
      if (start == 2) OpenFromMenu("Base Station");
      Choose({"Start"});
      ExpectMessage("not Fixed");
      EXPECT_FALSE(GetControlPoint(id).value().mark);
      StopTheBase();
    }
    OpenFromMenu("Base Station");
    Enter("Position", place);
    Enter("Ellipsoidal Elevation", elevation);
    Choose({"Start"});
    EXPECT_TRUE(GetControlPoint(id).value().mark);
    StopTheBase();
  }
}

TEST_F(BaseStationTest, APositionIsNotFixedByAFixThatComesDuringAQuestion) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  OpenFromMenu("Base Station");
  Choose({"Control Point", "PIL1", "Current Position", "Current Position", "Start"});
  Screen().ExpectTexts({"Control Point PIL1 already exist. Replace it?"});
  StandAt({At(30, 40), kHeight}, 2s);
  AnswerYes();
  ExpectMessage("not Fixed");
  EXPECT_EQ(GetControlPoint("PIL1").value().mark.value().height, 55) << "the offered answer is No";
}

TEST_F(BaseStationTest, SendsTheCurrentPositionAsThatOfAControlPointOnlyWithConsent) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  WriteText(PathOf("ctrlpnt.dat"), "PIL1\tPillar\t43.735\t7.42\r\n");  // The office has forgotten the height.
  Begin();
  OpenFromMenu("Base Station");
  Enter("Site ID", {"PIL1"});
  ExpectMessage("already exists");
  Choose({"Start"});
  Screen().ExpectTidy("base-without-position");
  ExpectMessage("-Unknown-");
  EXPECT_FALSE(TheBaseOutput().IsRunning()) << "the offered answer is to cancel";
  Choose({"Start"});
  Screen().TapText("Current Position");
  EXPECT_TRUE(TheBaseOutput().IsRunning());
}

TEST_F(BaseStationTest, StandsOverItsControlPointAlsoWhenThatCouldNotBeReadForAMoment) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  OpenFromMenu("Base Station");
  {
    const BadSectors broken("ctrlpnt.dat");
    Enter("Site ID", {"PIL1"});
    ExpectMessage("ctrlpnt.dat");
  }
  EXPECT_NE(ReadSettings(setting::PointName), "PIL1");
  Enter("Site ID", {"PIL1"});
  ExpectMessage("already exists");
  Choose({"Start"});
  Kill();

  Begin();
  {
    const BadSectors broken("ctrlpnt.dat");
    OpenFromMenu("Base Station");
    Screen().ExpectTexts({"PIL1"});
  }
  Choose({"Start"});
  EXPECT_EQ(TheBaseOutput().Mark().value().height, 55);
}

TEST_F(BaseStationTest, ANewSiteTakesNothingFromTheOneThatItsMarkWasTypedOver) {
  Begin();
  OpenFromMenu("Base Station");
  Choose({"Control Point", "PIL1"});
  Screen().ExpectTexts({"Ellipsoidal Elevation", "+55.000m"});
  Enter("Position", {"434407.5", "0072513.5"});
  Enter("Site ID", {"NEW1"});
  Screen().ExpectTexts({"Ellipsoidal Elevation", "+59.931m"});
}

TEST_F(BaseStationTest, ASurveysNextSiteTakesNothingFromTheLastOne) {
  Begin();
  Screen().Press(Key::Survey);
  Enter("Site ID", {"PIL1"});
  Screen().Press({Key::Enter, Key::Escape});
  OpenFromMenu("Base Station");
  Screen().ExpectTexts({"43°44'06.38"});
  Enter("Ellipsoidal Elevation", {"58"});
  Screen().Press({Key::Escape, Key::Survey});
  Enter("Site ID", {"NEW1"});
  Screen().Press(Key::Escape);
  OpenFromMenu("Base Station");
  Screen().ExpectTexts({"43°44'06.00", "+58.000m"});
}

TEST_F(BaseStationTest, AControlPointsElevationIsNotTakenFromAFixUnasked) {
  Begin();
  StandAt({At(0, 0), kHeight});
  MakeAControlPointWithoutElevation();
  Screen().ExpectTexts({"59.931m", "Fixed", "57.1"});
  Screen().Press(Key::Enter);
  EXPECT_FALSE(GetControlPoint("NEW1").value().mark);

  Enter("Ellipsoidal Elevation", {"55"});
  LeaveForms();
  EXPECT_EQ(GetControlPoint("NEW1").value().mark.value().height, 55);
}

TEST_F(BaseStationTest, AControlPointGetsTheElevationThatTheQuestionHasNamed) {
  Begin();
  StandAt({At(0, 0), kHeight});
  MakeAControlPointWithoutElevation();
  Screen().ExpectTexts({"59.931m"});
  StandAt({At(0, 0), kHeight + 2});
  AnswerYes();
  EXPECT_NEAR(GetControlPoint("NEW1").value().mark.value().height, 59.931, 0.001);
}

TEST_F(BaseStationTest, AControlPointIsTypedInTheOfficeWithoutItsElevation) {
  StartAtPage();
  MakeAControlPointWithoutElevation();
  AnswerYes();
  EXPECT_TRUE(GetControlPoint("NEW1").value().mark);
}

TEST_F(BaseStationTest, AControlPointMayBeTypedWhereTheUnitWasTold) {
  const std::initializer_list<std::string_view> place{"434407.5", "0072513.5"};
  StartAtPage();
  OpenFromMenu("Setup");
  Choose({"Initialize", "Enter Coordinates"});
  Enter("Position", place);
  Enter("Elevation", {"55"});
  Choose({"OK"});
  LeaveForms();

  Screen().Press(Key::Survey);
  Choose({"Control Points"});
  Enter("New", {"NEW1"});
  Choose({"Enter Coordinates"});
  Enter("Position", place);
  Enter("Ellipsoidal Elevation", {"55"});
  LeaveForms();
  EXPECT_EQ(GetControlPoint("NEW1").value().mark.value().height, 55);
}

TEST_F(BaseStationTest, WhatIsNotTypedFollowsTheCurrentPosition) {
  const PseudoTerminal radio = PlugInDataPort(kLinkPortName);
  Begin();
  Screen().Press(Key::Survey);
  Choose({"Control Points"});
  Enter("New", {"NEW1"});
  Choose({"Enter Coordinates"});
  Enter("Position", {"434406.05", "0072512.05"});
  StandAt({At(1, 1), kHeight + 20});
  Screen().ExpectTexts({"+79.931m"});
  LeaveForms();
  EXPECT_NEAR(GetControlPoint("NEW1").value().mark.value().height, 79.931, 0.001);

  StandAt({At(0, 0), kHeight}, 1s, SolutionIndicator::RtkFloat);
  OpenFromMenu("Base Station");
  Enter("Site ID", {"NEW2"});
  Enter("Ellipsoidal Elevation", {"55"});
  StandAt({At(1, 1), kHeight});
  Choose({"Start"});
  const GeodeticPosition mark = GetControlPoint("NEW2").value().mark.value();
  EXPECT_EQ(mark.height, 55);
  EXPECT_NEAR(mark.latLon.latitude, At(1, 1).latitude, 1e-10);
}

}  // namespace
}  // namespace plotvista::test
