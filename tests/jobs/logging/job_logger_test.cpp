#include <gmock/gmock.h>

#include <sstream>
#include <thread>

#include "base/angles.h"
#include "base/text.h"
#include "core/alarms/alarm_list.h"
#include "core/store/fix_store.h"
#include "tests/jobs/logging/job_fixture.h"
#include "tests/support/shell_command.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;
using testing::Pair;

using JobLoggerTest = JobFixture;
using JobLoggerThreads = JobFixture;

TEST_F(JobLoggerTest, AWalkWithANestedPointAndADeletionReachesTheOffice) {
  surroundings_.antennaHeight = 2;
  Begin(kRoad);
  Logger().SetValue(0, TextValue{"Mill Road"});
  WalkTo(0, 0);
  WalkTo(30, 0);
  Begin(kLight, /*nested=*/true);
  Logger().SetValue(0, MenuValue{2});
  Logger().SetCurrentOffsetRecord({.point = {90, 3.5, -2}});
  WalkTo(30, 40);
  const Ecef lamp = GetCurrentFix()->ecef;
  ASSERT_TRUE(Logger().EndFeature());
  Begin(kLight, /*nested=*/true);
  Logger().DeleteCurrentFeature();
  WalkTo(60, 40);
  ASSERT_TRUE(Logger().EndFeature());

  const std::vector<OfficeFeature> features = InTheOffice();
  ASSERT_EQ(features.size(), 2U);
  EXPECT_THAT(features[0].values, ElementsAre("Mill Road", "-1", "2"));
  EXPECT_THAT(features[0].vertices, ElementsAre(Pair(990000, -4920000), Pair(990000, -4920027), Pair(990055, -4920054)))
      << "without the way to the lamp";
  EXPECT_NEAR(features[0].length, 80, 0.01);
  EXPECT_THAT(features[0].offsets, ElementsAre(ElementsAre(-1, 0, -2), ElementsAre(-1, 0, -2)));
  EXPECT_EQ(features[1].type, "Str Light");
  EXPECT_THAT(features[1].values, ElementsAre("2", "1", "Unknown"));
  EXPECT_THAT(features[1].offsets, ElementsAre(ElementsAre(90, 3.5, -2)));
  ASSERT_EQ(features[1].fixes.size(), 1U);
  EXPECT_EQ(features[1].fixes[0].z, lamp.z);

  Reopen();
  ASSERT_EQ(Job().container.features.Count(), 2);
  EXPECT_EQ(Feature(0).geometry->LastPart().vertices.size(), 3U);
  EXPECT_EQ(Logger().ReadFeatureRecords(Feature(1).id)->at(0), AttributeValue(MenuValue{2}));
}

TEST_F(JobLoggerTest, LengthAndAreaAgreeWithGeographicLib) {
  for (const auto& [origin, corners] : {std::pair{Degrees(49.2, 9.9), 7}, {Degrees(-60, 179.999), 1500}}) {
    origin_ = origin;
    Begin(kPark);
    std::string polygon;
    for (int i = 0; i < corners; ++i) {
      WalkTo(300 * std::cos(kTwoPi * i / corners), 450 * std::sin(kTwoPi * i / corners));
      const LatLon fix = GetCurrentFix()->position;
      polygon += Format("%.12f %.12f\n", ToDegrees(fix.latitude), ToDegrees(fix.longitude));
    }
    ASSERT_TRUE(Logger().EndFeature());

    int count = 0;
    double perimeter = 0, area = 0;
    std::istringstream(RunCommand({"Planimeter", "-r", "-e", "6371000", "0"}, polygon).output) >> count >> perimeter >>
        area;
    ASSERT_EQ(count, corners);
    const OfficeFeature park = InTheOffice().back();
    EXPECT_NEAR(park.length / perimeter, 1, 1e-6);
    EXPECT_NEAR(park.area / area, 1, 2e-4);
    EXPECT_EQ(park.parts, corners / 999 + 1);
    EXPECT_EQ(std::ssize(park.vertices), corners + park.parts);
    EXPECT_EQ(park.vertices.front(), park.vertices.back());
  }
}

TEST_F(JobLoggerTest, IntervalsChooseTheVertices) {
  WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  WriteSettings(setting::LogIntervalTime, 5);
  WriteSettings(setting::LogIntervalDistance, 10);
  for (const LogIntervalKind kind : {LogIntervalKind::Time, LogIntervalKind::Distance}) {
    WriteSettings(setting::LogIntervalKind, kind);
    Begin(kRoad);
    for (int step = 0; step < 20; ++step) WalkTo(3.0 * step, 0);
    Logger().EndFeature();
  }
  const std::vector<OfficeFeature> roads = InTheOffice();
  ASSERT_EQ(roads[0].fixes.size(), 4U);
  EXPECT_EQ(std::fmod(roads[0].fixes[0].seconds, 5), 0);
  EXPECT_EQ(roads[1].vertices.size(), 7U) << "every third step, as 9 m is nearer to 10 m than 12 m";
}

TEST_F(JobLoggerTest, StandingStillRefinesTheVertexThatWasTakenThere) {
  SetStationarySince(0);
  Begin(kRoad);
  WalkTo(0, 5);
  SetStationarySince(std::nullopt);
  WalkTo(50, 0);
  SetStationarySince(2);
  WalkTo(55, 9);
  WalkTo(55, 0);
  const FeatureGeometry& road = *Feature(0).geometry;
  EXPECT_THAT(road.LastPart().vertices,
              ElementsAre(ToJobVertex(Offset(origin_, 0, 5)), ToJobVertex(Offset(origin_, 50, 0)),
                          ToJobVertex(Offset(origin_, 55, 0))));
  EXPECT_EQ(road.Box().min.y, road.LastPart().vertices.back().y);
  EXPECT_NEAR(road.LastPart().length, std::hypot(50, 5) + 5, 0.01) << "what is not on the way adds nothing to it";
}

TEST_F(JobLoggerTest, RepeatingAndStartingOverLoseNothing) {
  Begin(kLight);
  Logger().SetValue(1, NumericValue{3});
  WalkTo(1, 1);
  ASSERT_TRUE(Logger().RepeatLastFeature());
  WalkTo(20, 20);
  Begin(kRoad);
  ASSERT_TRUE(Logger().ResumeFeature(Feature(0).id));
  Logger().SetValue(2, TextValue{"Town Hall"});
  ASSERT_TRUE(store_.CloseJob());

  const std::vector<OfficeFeature> features = InTheOffice();
  ASSERT_EQ(features.size(), 3U);
  EXPECT_TRUE(features[0].updated);
  EXPECT_THAT(features[0].values, ElementsAre("-1", "3", "Town Hall"));
  EXPECT_THAT(features[1].values, ElementsAre("-1", "3", "Unknown"));
  EXPECT_EQ(features[1].vertices.size(), 1U);
}

TEST_F(JobLoggerTest, OnlyARepeatedNestedFeatureIsNestedToo) {
  Begin(kRoad);
  Begin(kLight, /*nested=*/true);
  Logger().EndFeature();
  ASSERT_TRUE(Logger().RepeatLastFeature());
  EXPECT_TRUE(Logger().IsNested());
  ASSERT_TRUE(Logger().ResumeFeature(Feature(1).id));
  ASSERT_TRUE(Logger().ResumeFeature(Feature(2).id));
  ASSERT_TRUE(Logger().RepeatLastFeature());
  EXPECT_TRUE(Logger().IsNested());
  Logger().EndFeature();
  Logger().EndFeature();
  ASSERT_TRUE(Logger().ResumeFeature(Feature(0).id));
  ASSERT_TRUE(Logger().RepeatLastFeature());
  EXPECT_FALSE(Logger().IsNested());
}

TEST_F(JobLoggerTest, LoggingStopsWhileThereIsStillRoomToEndTheFeature) {
  Begin(kRoad);
  FillVolume(Volume::Internal, 64'200);
  for (int step = 0; step < 10; ++step) WalkTo(step, 0);
  EXPECT_TRUE(Logger().IsFull());
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmLoggingMemoryFull));
  FillVolume(Volume::Internal, 0);  // As by raw data, which are recorded on.
  EXPECT_TRUE(Logger().EndFeature());
  EXPECT_FALSE(Logger().StartFeature(kLight));
  EXPECT_EQ(InTheOffice().at(0).vertices.size(), 4U);
}

TEST_F(JobLoggerTest, EachTimeThatSpaceRunsLowIsAnAlarm) {
  Begin(kRoad);
  for (const auto& [freeBytes, low] :
       {std::pair{120'000, true}, {140'000, true}, {1'000'000, false}, {120'000, true}}) {
    FillVolume(Volume::Internal, freeBytes);
    WalkTo(0, 0);
    EXPECT_EQ(IsAlarmActive(AlarmType::AlarmLoggingMemoryLow), low) << freeBytes;
  }
}

TEST_F(JobLoggerTest, AFailedWriteIsReportedAndMadeGoodWhenRoomReturns) {
  Begin(kLight);
  WalkTo(1, 1);
  FillVolume(Volume::Internal, 100);
  EXPECT_FALSE(Logger().EndFeature());
  EXPECT_EQ(InTheOffice().at(0).parts, 0);
  FillVolume(Volume::Internal, 1'000'000);
  EXPECT_TRUE(store_.CloseJob());
  EXPECT_EQ(InTheOffice().at(0).parts, 1);

  FillVolume(Volume::Internal, 0);
  EXPECT_EQ(store_.NewJob("JOB2", "GENERIC.QPF", JobMode::RealTime), JobOutcome::CannotCreate);
}

TEST_F(JobLoggerTest, ValuesThatAreHeldBackAreNotReplacedByDefaults) {
  Begin(kLight);
  Logger().SetValue(2, TextValue{"Town Hall"});
  WalkTo(1, 1);
  FillVolume(Volume::Internal, 0);
  EXPECT_FALSE(Logger().EndFeature());
  FillVolume(Volume::Internal, 1'000'000);
  EXPECT_FALSE(Logger().ResumeFeature(Feature(0).id));
  EXPECT_TRUE(store_.CloseJob());
  EXPECT_THAT(InTheOffice().at(0).values, ElementsAre("-1", "1", "Town Hall"));
}

TEST_F(JobLoggerThreads, FixesArriveWhileFeaturesAreStartedAndEnded) {
  std::jthread solutions([this](const std::stop_token& stop) {
    for (int step = 0; !stop.stop_requested(); ++step) {
      DeliverFix(Offset(origin_, step % 100, 0));
      store_.LogFix();
      std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
  });
  for (int road = 0; road < 10; ++road) {
    Begin(kRoad);
    Begin(kLight, /*nested=*/true);
    ASSERT_TRUE(Eventually([this] { return Logger().TimeOnPointSeconds() > 2; }));
    ASSERT_TRUE(store_.CloseJob());
    Reopen();
  }
  for (const OfficeFeature& feature : InTheOffice()) EXPECT_FALSE(feature.vertices.empty());
}

}  // namespace
}  // namespace plotvista::test
