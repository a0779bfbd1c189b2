#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <sstream>

#include "base/angles.h"
#include "core/alarms/alarm_list.h"
#include "core/fields/nav_fields.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/text/unit_glyphs.h"
#include "core/values/headings.h"
#include "platform/time/gps_time_base.h"
#include "surveydata/antenna.h"
#include "tests/support/receiver/office_survey_files.h"
#include "tests/support/receiver/test_positioning.h"
#include "tests/support/shell_command.h"
#include "tests/support/storage/bad_sectors.h"
#include "tests/support/storage/write_watch.h"
#include "tools/solve/engine_input.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;
using enum engine::SolutionIndicator;
using engine::SolutionRecord;
using test::MakeSolution;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::FloatEq;
using testing::Pair;

const GeodeticPosition kAntenna{test::Degrees(48, 11), 500};

struct Solutions : testing::Test, test::TestPositioning {
  Solutions() { WriteSettings(setting::ReceiverId, "1234"); }

  static void Accept(const SolutionRecord& solution) { SolutionIntake::Instance().Accept(solution); }

  test::OfficeVectorFile CloseAndRead() {
    const std::string name = vectors.FileName().value();
    EXPECT_TRUE(vectors.CloseVectorFile());
    return test::ReadVectorFileInTheOffice(PathOf(name));
  }

  void StartKinematicSurvey() {
    WriteSettings(setting::SurveyKind, SurveyKind::Kinematic);
    ASSERT_TRUE(vectors.OpenVectorFile());
    TheSurveyState().autoPointLoggingFlag = true;
  }

  VectorFileWriter& vectors = TheVectorFile();
};

TEST_F(Solutions, BecomeTheCurrentFix) {
  EXPECT_EQ(GetSolutionTypeLabel(), "--");
  const std::tuple<engine::SolutionIndicator, bool, bool, const char*> cases[] = {
      {Autonomous, false, false, "Averaging"},
      {Differential, true, false, "DGPS"},
      {Sbas, false, true, "SBAS"},
      {RtkFloat, true, false, "Float"},
      {RtkFixed, true, false, "Fixed"}};
  for (const auto& [indicator, differential, sbas, label] : cases) {
    Accept(MakeSolution(kAntenna, indicator));
    EXPECT_EQ(std::pair(GetCurrentFix()->differential, GetCurrentFix()->sbas), std::pair(differential, sbas));
    EXPECT_EQ(GetSolutionTypeLabel(), label);
  }
  EXPECT_EQ(fixCount, 5);
  EXPECT_EQ(EngineInterface::Instance().LatestSolutionQuality().rtk, RtkStatus::Fixed);

  SolutionRecord solution = MakeSolution(kAntenna);
  solution.numSvUsed = 5;
  solution.speedOverGround = 2;
  solution.courseOverGround = ToRadians(120);
  solution.velU = 0.5;
  solution.wn = -2;
  solution.tow = 3;  // Nearer to the clock's Saturday noon in the next week.
  Accept(solution);
  const FixRecord fix = GetCurrentFix().value();
  EXPECT_EQ(GeodeticPosition(fix.position, fix.height), kAntenna);
  EXPECT_EQ(fix.time, WeekTime(2451, 3));
  EXPECT_EQ(fix.satellites, (std::array<std::uint8_t, 16>{2, 5, 9, 12, 17}));
  const VelocityRecord velocity = GetVelocityRecord().value();
  EXPECT_THAT((std::array{velocity.north, velocity.east, velocity.down}),
              ElementsAre(DoubleNear(-1, 1e-6), DoubleNear(1.7320508, 1e-6), -0.5));
}

TEST_F(Solutions, GiveNoHeadingUntilTheUnitHasMoved) {
  const auto headingAt = [&](double speed) {
    SolutionRecord solution = MakeSolution(kAntenna);
    solution.speedOverGround = speed;
    solution.courseOverGround = ToRadians(120);
    Accept(solution);
    return std::pair(FormatNavField(NavFieldKind::Heading), FormatNavField(NavFieldKind::Turn));
  };
  headingAt(0);
  ASSERT_TRUE(GoToWaypoint(test::AddTestWaypoint("NORTH", test::Offset(kAntenna.latLon, 100, 0))));
  const std::pair<std::optional<std::string>, std::optional<std::string>> none(FormatInvalidHeading(),
                                                                               FormatInvalidTurn());
  EXPECT_EQ(headingAt(0.1), none);
  const std::pair<std::optional<std::string>, std::optional<std::string>> eastward("120"s + glyph::kDegreesTrue,
                                                                                   "L120"s + glyph::kDegrees);
  EXPECT_EQ(headingAt(1), eastward);
  EXPECT_EQ(headingAt(0.1), eastward);
}

TEST_F(Solutions, WithoutAPositionOrBesideTheSimulatorLeaveTheFixAlone) {
  Accept({});
  EXPECT_FALSE(GetCurrentFix());

  Accept(MakeSolution(kAntenna));
  Advance(1s);
  SolutionRecord outage = MakeSolution({});
  outage.valid = false;
  Accept(outage);
  EXPECT_FALSE(HasStatus(Status::PositionAvailable));
  EXPECT_EQ(GetCurrentFix()->time, GetGpsTime());

  SetStatus(Status::SimulatorRunning);
  Accept(MakeSolution({}));
  EXPECT_EQ(GetCurrentFix()->position, kAntenna.latLon);
  EXPECT_EQ(fixCount, 1);
}

TEST_F(Solutions, OfMeasurementsThatHaveWaitedAreNoPresentPositionButPointsOfALine) {
  constexpr int kOnTime = 40;
  WriteSettings(setting::LogIntervalTime, 1);
  StartKinematicSurvey();
  const sky::Station rover{.track = sky::StandAt(sky::PlaceAt(48, 11, 500))};
  const solve::EngineInput input = solve::EncodeInput(sky::SimulatedSky().Record(rover, kOnTime + 12));
  EngineInterface& engine = EngineInterface::Instance();
  engine.StartPositionEngine();
  for (int epoch = 0; epoch < kOnTime; ++epoch) engine.FeedEngineRoverData(input[epoch].rover);
  ASSERT_GT(fixCount.exchange(0), 10);
  const int pointCount = vectors.RecordCount();
  Bytes waiting;
  for (std::size_t epoch = kOnTime; epoch < input.size(); ++epoch) {
    waiting.insert(waiting.end(), input[epoch].rover.begin(), input[epoch].rover.end());
  }
  engine.FeedEngineRoverData(waiting);
  EXPECT_EQ(fixCount, 4) << "those of the last three seconds";
  EXPECT_EQ(vectors.RecordCount() - pointCount, 12);
  EXPECT_TRUE(HasStatus(Status::PositionAvailable));
}

TEST_F(Solutions, AVectorRecordHoldsTheMarkAndOnlyItsOwnSolution) {
  WriteSettings(setting::SurveyKind, SurveyKind::Stakeout);
  WriteSettings(setting::SiteDescription, "kerb");
  WriteSettings(setting::PointName, "?099");
  WriteSettings(setting::AntennaHeight, 1.5);
  SelectAntenna({.radius = 0.1, .phaseCenterOffset = 0.05, .shmpOffset = 0.02});
  EXPECT_FALSE(vectors.LogVectorPoint(MakeSolution(kAntenna)));
  ASSERT_TRUE(vectors.OpenVectorFile());
  EXPECT_FALSE(vectors.LogVectorPoint({}));

  Advance(15s);
  SolutionRecord fixed = MakeSolution(kAntenna);
  fixed.covariance = engine::Matrix3::FromRows({4, 0.1, 0.2}, {0.1, 9, 0.3}, {0.2, 0.3, 16});
  fixed.ambigRatio = 3.5;
  ASSERT_TRUE(vectors.LogVectorPoint(fixed));
  EXPECT_NEAR(vectors.LastPoint()->mark.height, 498.4733, 1e-4);
  vectors.BeginOccupation();
  Advance(5s);
  const StakeoutTarget peg{"A LONG PEG NAME", test::Degrees(48.0001, 10.9999), 498.6F};
  ASSERT_TRUE(vectors.LogVectorPoint(MakeSolution(kAntenna, Sbas), peg));
  ASSERT_TRUE(vectors.LogVectorPoint(MakeSolution(kAntenna, Differential), StakeoutTarget{"FAR", {}, 0}));

  const test::OfficeVectorFile file = CloseAndRead();
  EXPECT_THAT(file.firstPoint, Pair(2450, 561615));
  EXPECT_EQ(file.surveyKind, 4);
  ASSERT_EQ(file.points.size(), 3u);
  const test::OfficeVector& first = file.points[0];
  EXPECT_EQ(std::tie(first.baseId, first.siteId, first.description, first.receiverId, first.type, first.ratio),
            std::tuple("Base", "0099", "kerb", "123", 4, 350));
  EXPECT_THAT(first.antenna, ElementsAre(1.5, FloatEq(0.1f), FloatEq(0.03f)));
  EXPECT_THAT(first.satellites, ElementsAre(2, 5, 9, 12, 17, 23, 28, 32));
  EXPECT_THAT(first.sigmas, ElementsAre(2, 3, 4));
  EXPECT_THAT(first.covariances, ElementsAre(0.1f, 0.2f, 0.3f));
  EXPECT_THAT(std::pair(first.start, first.taken), Pair(Pair(2450, 561600), Pair(2450, 561615)));
  std::istringstream judged(test::RunCommand({"CartConvert"}, "48 11 498.47334\n").output);
  for (int axis = 0; axis < 3; ++axis) {
    double mark = 0;
    judged >> mark;
    EXPECT_NEAR(first.mark[axis], mark, 0.0001);
    EXPECT_EQ(first.base[axis], fixed.basePosition[axis]);
    EXPECT_NEAR(first.baseline[axis], mark - fixed.basePosition[axis], 0.0001);
  }

  const test::OfficeVector& second = file.points[1];
  EXPECT_EQ(std::tie(second.siteId, second.pointName, second.description, second.type, second.start.second),
            std::tuple("0100", "A LONG PEG NA", "W7.46,N11.12,+0.13", 1, 561615));
  EXPECT_THAT(second.base, testing::Each(0));
  EXPECT_THAT(second.baseline, testing::Each(0));
  EXPECT_EQ(file.points[2].type, 2);
  EXPECT_EQ(file.points[2].description.size(), 25u);
}

TEST_F(Solutions, TheVectorFileIsNamedAfterTheRawFileAndKeptOnlyWithPoints) {
  ASSERT_TRUE(TheRawDataRecorder().StartRawDataSession());
  ASSERT_TRUE(vectors.OpenVectorFile());
  EXPECT_EQ(vectors.FileName(), "O1234A26.360");
  EXPECT_TRUE(vectors.CloseVectorFile());
  EXPECT_FALSE(std::filesystem::exists(PathOf("O1234A26.360")));

  ASSERT_TRUE(vectors.OpenVectorFile());
  Advance(43199s);
  const SolutionRecord lastOfTheWeek = MakeSolution(kAntenna);
  Advance(1s);
  ASSERT_TRUE(vectors.LogVectorPoint(lastOfTheWeek));
  EXPECT_THAT(CloseAndRead().points.at(0).taken, Pair(2450, 604799));
  ASSERT_TRUE(vectors.OpenVectorFile());
  EXPECT_EQ(vectors.FileName(), "O1234B26.360");
}

TEST_F(Solutions, AVectorFileDoesNotGetTheNameOfOneThatIsOutWithItsCard) {
  ASSERT_TRUE(TheRawDataRecorder().StartRawDataSession());
  InsertCard();
  test::WriteText(PathOf(*TheRawDataRecorder().FileName(), Volume::Card), "a copy");
  WriteSettings(setting::DataVolume, DataVolume::Card);
  ASSERT_TRUE(vectors.OpenVectorFile());
  ASSERT_TRUE(vectors.LogVectorPoint(MakeSolution(kAntenna)));
  const std::optional<std::string> onCard = vectors.FileName();
  EXPECT_TRUE(vectors.CloseVectorFile());
  RemoveCard();
  ASSERT_TRUE(vectors.OpenVectorFile());
  EXPECT_NE(vectors.FileName(), onCard) << "a copy of one would replace the other";
}

TEST_F(Solutions, AKinematicSurveyLogsByTimeUntilTheVolumeIsFull) {
  StartKinematicSurvey();
  WriteSettings(setting::LogIntervalKind, LogIntervalKind::Time);
  WriteSettings(setting::LogIntervalTime, 0);
  Accept(MakeSolution(kAntenna));
  WriteSettings(setting::LogIntervalTime, 5);
  FillVolume(Volume::Internal, 7000);
  for (int second = 1; second <= 20; ++second) {
    EXPECT_FALSE(IsAlarmActive(AlarmType::AlarmLoggingMemoryFull));
    Advance(1s);
    Accept(MakeSolution(kAntenna));
  }
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmLoggingMemoryFull));
  EXPECT_EQ(ReadSettings(setting::PointName), "0004");

  const test::OfficeVectorFile file = CloseAndRead();
  EXPECT_THAT(file.firstPoint, Pair(2450, 561605));
  EXPECT_EQ(file.surveyKind, 2);
  ASSERT_EQ(file.points.size(), 3u);
  EXPECT_EQ(file.points[2].siteId, "0003");
  EXPECT_THAT(std::pair(file.points[2].start, file.points[2].taken), Pair(Pair(2450, 561615), Pair(2450, 561615)));
}

TEST_F(Solutions, PointsThatFitOnlyInPartWhereTheirSurveyGoesOnLeaveNoBrokenFile) {
  InsertCard();
  WriteSettings(setting::DataVolume, DataVolume::Card);
  StartKinematicSurvey();
  for (int point = 0; point < 3; ++point) ASSERT_TRUE(vectors.LogVectorPoint(MakeSolution(kAntenna)));
  RemoveCard();
  // Unlike a full volume of the tests, this lets a write succeed in part.
  const auto former = std::signal(SIGXFSZ, SIG_IGN);
  rlimit size{};
  getrlimit(RLIMIT_FSIZE, &size);
  const rlimit onePointAndAPiece{4000, size.rlim_max};
  setrlimit(RLIMIT_FSIZE, &onePointAndAPiece);
  EXPECT_FALSE(vectors.LogVectorPoint(MakeSolution(kAntenna)));
  vectors.CloseVectorFile();
  setrlimit(RLIMIT_FSIZE, &size);
  std::signal(SIGXFSZ, former);
  for (const FileListEntry& file : VolumeFolder(Volume::Internal).List("O*").entries) {
    test::ReadVectorFileInTheOffice(PathOf(file.name));
  }
}

TEST_F(Solutions, ASlowCardDoesNotHoldUpEachPointOfALine) {
  constexpr int kPoints = 60, kRoomFor = 2;
  StartKinematicSurvey();
  Duration writing{};
  {
    const test::WriteWatch slowCard([&](const std::filesystem::path&) {
      Advance(1300ms);
      writing += 1300ms;
    });
    for (int point = 0; point < kPoints; ++point, Advance(1s)) {
      ASSERT_TRUE(vectors.LogVectorPoint(MakeSolution(kAntenna)));
    }
  }
  EXPECT_LT(ToSeconds(writing), kPoints / 5);

  EXPECT_EQ(vectors.RecordCount(), kPoints);
  const auto written = VolumeFolder(Volume::Internal).Find(*vectors.FileName())->size / VectorRecord::kSize;
  FillVolume(Volume::Internal, kRoomFor * VectorRecord::kSize + 1);
  EXPECT_FALSE(vectors.SecureVectorFile());
  EXPECT_EQ(vectors.RecordCount(), written + kRoomFor);
  FillVolume(Volume::Internal, 1 << 30);
  EXPECT_EQ(CloseAndRead().points.size(), kPoints) << "the user has made room";
}

TEST_F(Solutions, AKinematicSurveyLogsAtTheStepNearestToTheDistance) {
  StartKinematicSurvey();
  WriteSettings(setting::LogIntervalKind, LogIntervalKind::Distance);
  WriteSettings(setting::LogIntervalDistance, 10);
  SolutionRecord solution = MakeSolution(kAntenna);
  solution.position = {};
  Accept(solution);

  const std::tuple<DistanceUnit, double, const char*> cases[] = {{DistanceUnit::KilometresMetres, 4, "-P-P-P"},
                                                                 {DistanceUnit::KilometresMetres, 3, "--P--P"},
                                                                 {DistanceUnit::MilesFeet, 1, "--P--P"}};
  for (const auto& [unit, step, expected] : cases) {
    WriteSettings(setting::DistanceUnit, unit);
    std::string logged;
    while (logged.size() < 6) {
      const int before = vectors.RecordCount();
      solution.position.z += step;
      Accept(solution);
      logged += vectors.RecordCount() > before ? 'P' : '-';
    }
    EXPECT_EQ(logged, expected) << step;
  }
  EXPECT_EQ(GetTravelledDistance(), 48);
  SolutionIntake::Instance().PrepareLine({});  // At once, before a solution comes between the two lines.
  solution.position.z += 1;
  Accept(solution);
  EXPECT_EQ(GetTravelledDistance(), 1);
  TheSurveyState().autoPointLoggingFlag = false;
  Accept(solution);
  EXPECT_EQ(GetTravelledDistance(), 0);
}

TEST_F(Solutions, TheEngineLogsToTheNextNumberWhenTheCardAsks) {
  const auto logsAfterARun = [] {
    EngineInterface::Instance().StartPositionEngine();
    EngineInterface::Instance().StopPositionEngine();
    std::string names;
    for (const FileListEntry& file : VolumeFolder(Volume::Card).List("*.log").entries) names += file.name + ' ';
    return names;
  };
  InsertCard();
  EXPECT_EQ(logsAfterARun(), "");
  test::WriteText(PathOf("VQK.INI", Volume::Card), "");
  EXPECT_EQ(logsAfterARun(), "vqk.log ");
  EXPECT_EQ(logsAfterARun(), "vqk.log vqk1.log ");
  test::WriteText(PathOf("vqk3.log", Volume::Card), "");
  EXPECT_EQ(logsAfterARun(), "vqk.log vqk1.log vqk3.log vqk4.log ");

  rename(PathOf("VQK.INI", Volume::Card), PathOf("vqk.ini", Volume::Card));
  const char* const logs[] = {"vqk.log", "vqk1.log", "vqk2.log", "vqk3.log", "vqk4.log"};
  for (const char* log : logs) test::WriteText(PathOf(log, Volume::Card), "an earlier run");
  {
    const test::BadNames broken("vqk4.log");
    logsAfterARun();
  }
  for (const char* log : logs) EXPECT_EQ(test::ReadText(PathOf(log, Volume::Card)), "an earlier run") << log;
}

}  // namespace
}  // namespace plotvista
