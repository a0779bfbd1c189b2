#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include <sstream>

#include "base/measures.h"
#include "base/text.h"
#include "core/geodesy/ellipsoid.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "platform/registry.h"
#include "receiver/solution/rtk_initialisation.h"
#include "tests/support/core/test_core.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/scenario/scenario.h"
#include "tests/support/shell_command.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using engine::SolutionIndicator;

const sky::Ecef kTown = sky::PlaceAt(43.735, 7.42, 60);

sky::Station Standing(sky::Ecef place, int seed = 1) {
  sky::Station station;
  station.track = sky::StandAt(place);
  station.seed = seed;
  return station;
}

sky::Station Walking() {
  sky::Station station;
  station.track = sky::CircleAround(kTown, 50, 1.4);
  return station;
}

sky::Station BaseStation() { return Standing(sky::Horizon(kTown).Offset({300, -400, 10}), 2); }

bool HasPosition() { return HasStatus(Status::PositionAvailable); }
bool IsFixed() { return GetSolutionCopy().valid && GetSolutionCopy().posSolIndicator == SolutionIndicator::RtkFixed; }

double Apart(const Ecef& a, const Ecef& b) { return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z); }

/// The reports of that class that gpsd makes of a stream.
std::vector<nlohmann::json> Decode(const std::string& stream, std::string_view reportClass) {
  const test::CommandResult decoded = test::RunCommand({"gpsdecode"}, stream);
  EXPECT_EQ(decoded.exitCode, 0) << decoded.errors;
  std::vector<nlohmann::json> reports;
  for (const std::string_view line : Split(Trim(decoded.output), '\n')) {
    if (auto report = nlohmann::json::parse(line); report["class"] == reportClass) reports.push_back(report);
  }
  return reports;
}

/// What has arrived so far, and what follows within `patience` of the byte before.
std::string Drain(PseudoTerminal& terminal, Milliseconds patience = 0ms) {
  std::string all;
  std::array<std::uint8_t, 1024> buffer;
  while (const std::size_t count = terminal.Read(buffer, patience)) all += AsText(ByteSpan(buffer).first(count));
  return all;
}

struct Field : test::Scenario {
  using Scenario::Scenario;

  PseudoTerminal ConnectNmeaListener() {
    WithStoredData([] {
      WriteSettings(setting::NmeaOutputOn, true);
      WriteSettings(setting::NmeaPortName, "COM1:");
    });
    return PlugInDataPort("COM1:");
  }

  void StartIn(ReceiverMode mode) {
    WithStoredData([mode] { WriteSettings(setting::ReceiverMode, mode); });
    StartAtPage(PageId::Map);
  }

  /// Lets a second pass, and gives the sentences up to the RMC of its epoch. The test device starts at 11:59:42 UTC.
  /// On a busy machine an epoch can find the line still taken by the one before; then a later one is sent.
  std::string NextSentences(PseudoTerminal& listener) {
    constexpr int kMostEpochs = 5;
    std::string sentences;
    for (int epoch = 0; epoch < kMostEpochs; ++epoch) {
      RunFor(1s);
      const int utc = 11 * 3600 + 59 * 60 + 42 + static_cast<int>(EpochTime() - kStartTime);
      const std::string rmc = Format("$GPRMC,%02d%02d%02d.00,", utc / 3600, utc / 60 % 60, utc % 60);
      const auto deadline = std::chrono::steady_clock::now() + 3s;
      while (std::chrono::steady_clock::now() < deadline) {
        sentences += Drain(listener, 10ms);
        if (sentences.find(rmc) != std::string::npos && sentences.ends_with('\n')) return sentences;
      }
    }
    ADD_FAILURE() << "The listener got only " << sentences;
    return sentences;
  }

  void ExpectNmeaOfTheTruth(PseudoTerminal& listener) {
    constexpr int kEpochs = 8;
    ASSERT_TRUE(RunUntil([&] { return Drain(listener), HasPosition(); }));
    NextSentences(listener);
    std::string stream;
    for (int epoch = 0; epoch < kEpochs; ++epoch) stream += NextSentences(listener);

    int judged = 0;
    for (const nlohmann::json& report : Decode(stream, "TPV")) {
      if (!report.contains("time") || !report.contains("altHAE")) continue;
      CalendarTime utc;
      ASSERT_EQ(std::sscanf(report["time"].get<std::string>().c_str(), "%d-%d-%dT%d:%d:%d.000Z", &utc.year, &utc.month,
                            &utc.day, &utc.hour, &utc.minute, &utc.second),
                6);
      const WeekTime gps = CalendarToGpsTime(utc) + 18;
      EXPECT_THAT(EpochTime() - gps, testing::AllOf(testing::Ge(0), testing::Lt(2 * kEpochs)));
      EXPECT_EQ(report["mode"], 3);
      const Ecef reported = GeodeticToEcef({test::Degrees(report["lat"], report["lon"]), report["altHAE"]});
      EXPECT_LT(Apart(reported, TruePosition(gps)), 3) << report;
      ++judged;
    }
    EXPECT_GE(judged, kEpochs - 3) << "gpsd needs a few epochs to learn their order";
  }
};

struct InTheField : testing::Test, Field {};

TEST_F(InTheField, FindsTheReceiverAtAWrongSpeedAndSendsItsPositionAsNmea) {
  PseudoTerminal listener = ConnectNmeaListener();
  PlugInReceiver(Walking(), {}, 9600);
  StartIn(ReceiverMode::Navigation);
  ExpectNmeaOfTheTruth(listener);
  EXPECT_THAT(Receiver().Commands(), testing::Contains("$DIRAD,SPD,A,8"));
  EXPECT_NEAR(GetVelocityRecord().value().speed, 1.4, 0.2);

  const FixRecord last = GetCurrentFix().value();
  EXPECT_EQ(Exit(), Application::Outcome::Ended);
  Receiver().Poll();
  EXPECT_EQ(Receiver().Commands().back(), "$DIRAD,NME,ALL,A,OFF");
  WithStoredData([&] { EXPECT_EQ(GetCurrentFix().value().position, last.position); });
}

TEST(InTheFieldThreads, TheEnginesOwnThreadsDeliverTheSame) {
  Field field(engine::Scheduling::Threads);
  PseudoTerminal listener = field.ConnectNmeaListener();
  field.PlugInReceiver(Walking());
  field.StartIn(ReceiverMode::PostProcessing);
  field.ExpectNmeaOfTheTruth(listener);
}

TEST_F(InTheField, PositionsComeBackWithTheReceiver) {
  PlugInReceiver(Standing(kTown));
  StartIn(ReceiverMode::Navigation);
  ASSERT_TRUE(RunUntil(HasPosition));
  Receiver().Unplug();
  RunFor(10s);
  EXPECT_FALSE(HasPosition());
  EXPECT_EQ(GetTrackedSatelliteCount(), 0);
  PlugInReceiver(Standing(kTown), {}, 4800);
  ASSERT_TRUE(RunUntil([&] { return HasPosition() && GetCurrentFix()->time == EpochTime(); }));
  EXPECT_LT(FixError(), 5);
}

TEST_F(InTheField, TheHostStaysAwakeWhileTheReceiverSends) {
  StartIn(ReceiverMode::Navigation);
  RunFor(3s);
  EXPECT_FALSE(Screen().IsKeptAwake());
  PlugInReceiver(Standing(kTown));
  ASSERT_TRUE(RunUntil([this] { return Screen().IsKeptAwake(); }));
  EXPECT_FALSE(HasPosition());
  Receiver().Unplug();
  RunFor(4min);
  EXPECT_TRUE(Screen().IsKeptAwake()) << "no time for another battery";
  RunFor(2min);
  EXPECT_FALSE(Screen().IsKeptAwake());
}

TEST_F(InTheField, TheAmbiguitiesOfBeforeARestartOfTheReceiverGiveNoWrongFix) {
  PlugInReceiver(Standing(kTown), BaseStation());
  StartIn(ReceiverMode::RealTime);
  // With each seed the carriers have other whole cycles, and no epoch that arrives says so.
  for (const int seed : {3, 4, 5, 6}) {
    ASSERT_TRUE(RunUntil(IsFixed, 600s));
    Receiver().Unplug();
    RunFor(1s);
    PlugInReceiver(Standing(kTown, seed), BaseStation());
    ASSERT_TRUE(RunUntil([&] { return IsFixed() && GetCurrentFix()->time == EpochTime(); }, 600s));
    ASSERT_LT(FixError(), 0.03) << seed;
  }
}

TEST_F(InTheField, AReceiverThatFallsSilentOnAGoodCableLeavesNoPositionAndNoSatellites) {
  standin::SimulatedFeed::Settings feed{.rover = Standing(kTown), .epochCount = 40};
  feed.sky.start = sky::AtWeek(kStartTime.week, std::chrono::seconds(std::lround(kStartTime.seconds)));
  Receiver().PlugIn(std::make_unique<standin::SimulatedFeed>(feed));
  StartIn(ReceiverMode::Navigation);
  ASSERT_TRUE(RunUntil(HasPosition, 40s));
  EXPECT_TRUE(RunUntil([] { return !HasPosition(); }, 50s));
  EXPECT_FALSE(GetSolutionCopy().valid);
  EXPECT_EQ(GetTrackedSatelliteCount(), 0);
  EXPECT_TRUE(GetReceiverStatusRecord().gps.empty());
}

TEST_F(InTheField, TheMachinesClockMayBeSetWithoutChangingTheDayOfTheSurvey) {
  PlugInReceiver(Standing(kTown));
  WithStoredData([] { WriteSettings(setting::ShowMapTips, false); });
  StartAtPage(PageId::Position);
  ASSERT_TRUE(RunUntil(HasPosition));
  // The unit's clock runs on the machine's, which a network may set at any time.
  SetSystemClockFromGps(GetSystemTimeAsGps() + kSecondsPerDay + kSecondsPerHour);
  RunFor(3s);
  Screen().ExpectTexts({"11:59:"});
  Screen().Press(Key::Survey);
  Screen().Choose("Start");
  EXPECT_THAT(TheRawDataRecorder().FileName().value_or("no file"), testing::EndsWith(".360"));
}

TEST_F(InTheField, APoleThatWalkedWithoutCorrectionsIsWhereItStandsWhenTheyComeBack) {
  sky::Station rover;
  rover.track = sky::WalkAlong({{kTown, 100}, {sky::Horizon(kTown).Offset({70, 0, 0})}}, 1.4);
  PlugInReceiver(rover, BaseStation());
  StartIn(ReceiverMode::RealTime);
  RunFor(98s);
  UnplugCorrections();
  RunFor(70s);
  PlugInCorrections();
  for (int second = 0; second < 20; ++second) {
    RunFor(1s);
    ASSERT_LT(FixError(), 3) << second;
  }
}

TEST_F(InTheField, ThreeSatellitesLeadAWalkOnForSomeSeconds) {
  sky::Station rover = Walking();
  for (int prn = 1; prn <= 32; ++prn) {
    if (prn != 2 && prn != 9 && prn != 15) rover.faults.outages.push_back({.prn = prn, .from = 100s, .until = 109s});
  }
  PlugInReceiver(rover, BaseStation());
  StartIn(ReceiverMode::RealTime);
  RunFor(100s);
  for (int second = 0; second < 9; ++second) {
    RunFor(1s);
    EXPECT_LT(FixError(), 1.5) << second;  // Differential: a fix is not carried on by fewer than four carriers.
  }
}

struct FewSatellites {
  const char* name;
  ReceiverMode mode;
  bool othersAreWeak;  ///< Too weak for the engine, while the receiver still has a position by them.
};

struct TwoSatellites : testing::TestWithParam<FewSatellites> {};

TEST_P(TwoSatellites, LeaveTheLastPositionAloneAndSpoilNoneThatFollows) {
  const auto& [name, mode, othersAreWeak] = GetParam();
  sky::Station rover = Walking();
  for (int prn = 1; prn <= 32; ++prn) {
    const sky::Span span{.prn = prn, .from = 100s, .until = 240s};
    if (prn == 2 || prn == 5) continue;
    if (othersAreWeak) {
      rover.faults.weakSignals.push_back({span, 20});
    } else {
      rover.faults.outages.push_back(span);
    }
  }
  Field field;
  field.PlugInReceiver(rover, BaseStation());
  field.StartIn(mode);
  field.RunFor(90s);
  ASSERT_TRUE(HasPosition());
  const Ecef last = GetCurrentFix()->ecef;
  field.RunFor(100s);
  EXPECT_FALSE(HasPosition());
  EXPECT_LT(Apart(GetCurrentFix()->ecef, last), 30);
  ASSERT_TRUE(field.RunUntil(HasPosition));
  EXPECT_LT(field.FixError(), 5);
}

INSTANTIATE_TEST_SUITE_P(, TwoSatellites,
                         testing::Values(FewSatellites{"Navigation", ReceiverMode::Navigation, false},
                                         FewSatellites{"RealTime", ReceiverMode::RealTime, false},
                                         FewSatellites{"NavigationAmongWeakOnes", ReceiverMode::Navigation, true},
                                         FewSatellites{"RealTimeAmongWeakOnes", ReceiverMode::RealTime, true}),
                         [](const auto& test) { return test.param.name; });

TEST_F(InTheField, PostProcessingModeRecordsAFileThatRtklibSolves) {
  PlugInReceiver(Walking());
  StartIn(ReceiverMode::PostProcessing);
  ASSERT_TRUE(RunUntil([] { return TheRawDataRecorder().RecordedEpochCount() == 30; }));
  const std::string name = TheRawDataRecorder().FileName().value();
  Exit();

  EXPECT_THAT(name, testing::EndsWith("A26.360"));
  const test::OfficeRawFile file = test::ReadRawFileInTheOffice(PathOf(name));
  ASSERT_EQ(file.epochs.size(), 30u);
  test::WriteText(PathOf("rover.obs"), file.RinexObservations());
  test::WriteText(PathOf("rover.nav"), file.RinexNavigation());
  test::WriteText(PathOf("models.conf"), "pos1-ionoopt=brdc\npos1-tropopt=saas\nout-timeform=tow\n");
  const test::CommandResult solved = test::RunCommand(
      {"rnx2rtkp", "-k", PathOf("models.conf"), "-p", "0", "-e", PathOf("rover.obs"), PathOf("rover.nav")});

  int count = 0;
  for (const std::string_view line : Split(solved.output, '\n')) {
    WeekTime time;
    Ecef at;
    if (!(std::istringstream(std::string(line)) >> time.week >> time.seconds >> at.x >> at.y >> at.z)) continue;
    EXPECT_LT(Apart(at, TruePosition(time)), 4) << line;
    ++count;
  }
  EXPECT_EQ(count, 30) << solved.output;
}

TEST_F(InTheField, ABaseStationTakesTheLinkPortFromNmeaAndAnnouncesItsAntenna) {
  PseudoTerminal radio = ConnectNmeaListener();
  ASSERT_TRUE(Registry::Instance().Write(kRadioConfigurationKey, "RadioBaud", "38400"));
  PlugInReceiver(Standing(kTown));
  StartIn(ReceiverMode::RealTime);
  ASSERT_TRUE(RunUntil([&] { return Drain(radio), HasPosition(); }));
  const int nmeaBaudRate = radio.BaudRate();

  WriteSettings(setting::BaseStationId, 321);
  WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
  WriteSettings(setting::AntennaHeight, 2 - 0.069);
  TheBaseOutput().StartBaseStationOver({test::Degrees(43.735, 7.42), 58});
  EXPECT_EQ(radio.BaudRate(), 38400);
  Drain(radio);
  std::string stream;
  for (int second = 0; second < 35; ++second) {
    RunFor(1s);
    stream += Drain(radio);
  }
  EXPECT_THAT(stream, testing::Not(testing::HasSubstr("$GP")));

  std::map<int, std::vector<nlohmann::json>> messages;
  for (const nlohmann::json& message : Decode(stream, "RTCM3")) messages[message["type"]].push_back(message);
  EXPECT_GE(messages[1002].size(), 30u);
  ASSERT_FALSE(messages[1006].empty() || messages[1008].empty());
  const nlohmann::json& station = messages[1006].front();
  EXPECT_EQ(station["station_id"], 321);
  EXPECT_LT(Apart({station["x"], station["y"], station["z"]}, TruePosition(EpochTime())), 0.001);
  EXPECT_EQ(messages[1008].front()["desc"], "QANTREL3-EXT");

  TheBaseOutput().StopBaseCorrectionOutput();
  EXPECT_EQ(radio.BaudRate(), nmeaBaudRate);
  NextSentences(radio);
}

TEST_F(InTheField, CorrectionsAreOnlyUsedInASurveyMode) {
  PlugInReceiver(Standing(kTown), BaseStation());
  StartIn(ReceiverMode::Navigation);
  ASSERT_TRUE(RunUntil(HasPosition));
  RunFor(10s);
  EXPECT_FALSE(GetCurrentFix()->differential);
  SetStatus(Status::SurveyModeFlag);
  EXPECT_TRUE(RunUntil([] { return GetCurrentFix()->differential; }, 20s));
}

TEST_F(InTheField, AKinematicSurveyLogsTheMarksUnderAWalkingRover) {
  PlugInReceiver(Walking(), BaseStation());
  StartIn(ReceiverMode::RealTime);
  ASSERT_TRUE(RunUntil(IsFixed, 600s));

  WriteSettings(setting::SurveyKind, SurveyKind::Kinematic);
  WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
  WriteSettings(setting::AntennaHeight, 2 - 0.069);
  WriteSettings(setting::LogIntervalKind, LogIntervalKind::Time);
  WriteSettings(setting::LogIntervalTime, 2);
  ASSERT_TRUE(TheVectorFile().OpenVectorFile());
  const std::string name = TheVectorFile().FileName().value();
  TheSurveyState().autoPointLoggingFlag = true;
  RunFor(10s);
  Exit();

  const test::OfficeVectorFile file = test::ReadVectorFileInTheOffice(PathOf(name));
  ASSERT_EQ(file.points.size(), 5u);
  for (const test::OfficeVector& point : file.points) {
    const Ecef antenna = TruePosition({point.taken.first, point.taken.second});
    const sky::Ecef mark = sky::Horizon({antenna.x, antenna.y, antenna.z}).Offset({0, 0, -2});
    EXPECT_EQ(point.type, 4);
    EXPECT_LT(Apart({point.mark[0], point.mark[1], point.mark[2]}, {mark.x, mark.y, mark.z}), 0.03) << point.siteId;
  }
}

struct Initialisation {
  const char* name;
  sky::Enu baseOffset;
  void (*request)();
  std::chrono::seconds limit;
};

struct RtkInitialisation : InTheField, testing::WithParamInterface<Initialisation> {};

TEST_P(RtkInitialisation, FixesAndLetsTheRoverWalkOff) {
  const auto walkStarts = 40s + GetParam().limit;
  sky::Station rover;
  rover.track = sky::WalkAlong({{kTown, ToSeconds(walkStarts)}, {sky::Horizon(kTown).Offset({100, 0, 0})}}, 1.4);
  PlugInReceiver(rover, Standing(sky::Horizon(kTown).Offset(GetParam().baseOffset), 2));
  StartIn(ReceiverMode::RealTime);
  RunFor(30s);

  WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
  WriteSettings(setting::AntennaHeight, 2 - 0.069);
  GetParam().request();
  RunFor(2s);
  ASSERT_TRUE(RunUntil(IsFixed, GetParam().limit));
  EXPECT_LT(FixError(), 0.03);

  EndRtkInitialisation();
  ASSERT_TRUE(RunUntil([&] { return Time().Now() > walkStarts + 20s; }, walkStarts));
  EXPECT_TRUE(IsFixed());
  EXPECT_GT(GetVelocityRecord()->speed, 1);
  EXPECT_LT(FixError(), 0.03);
}

INSTANTIATE_TEST_SUITE_P(, RtkInitialisation,
                         testing::Values(Initialisation{"KnownPoint",
                                                        {300, -400, 10},
                                                        [] {
                                                          InitialiseRtkAtKnownPoint({test::Degrees(43.735, 7.42), 58});
                                                        },
                                                        5s},
                                         Initialisation{"Bar", {0.12, 0.16, 0}, InitialiseRtkOnBar, 60s},
                                         Initialisation{"Static", {300, -400, 10}, InitialiseRtkStatic, 240s},
                                         Initialisation{"OnTheFly", {300, -400, 10}, InitialiseRtkOnTheFly, 240s}),
                         [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace plotvista
