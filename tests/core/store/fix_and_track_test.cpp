#include <gtest/gtest.h>

#include <cmath>

#include "base/angles.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

const LatLon kStart = Degrees(60, 10);

class FixStoreTest : public testing::Test, public TestCore {
 protected:
  static void SolveAt(double seconds, float speed) {
    FixRecord fix = MakeFix(kStart);
    fix.time.seconds = seconds;
    DeliverFix(fix, MakeVelocity(speed, 0));
  }
};

TEST_F(FixStoreTest, EpochsWithoutAPositionMakeNoFixAndRefreshNone) {
  ProcessNoPosition({2450, 5});
  EXPECT_FALSE(GetCurrentFix());
  EXPECT_EQ(GetStatus(), Flags(Status::NoValidFix));

  SolveAt(10, 0);
  ProcessNoPosition({2450, 50});
  EXPECT_EQ(GetCurrentFix()->time.seconds, 50);
  EXPECT_EQ(GetRecentFix(0)->time.seconds, 10);
  EXPECT_EQ(GetTrackExtent().count, 0);
  EXPECT_FALSE(HasStatus(Status::NoValidFix));
}

TEST_F(FixStoreTest, TheOdometersCountTheWeeksEndButNeitherLateSolutionsNorJumps) {
  SolveAt(604798, 2);
  SolveAt(604799, 2);
  SolveAt(1, 2);
  EXPECT_DOUBLE_EQ(GetTripStatistics().odometer, 6);
  SolveAt(0.5, 0.001F);
  SolveAt(1000.5, 2);
  EXPECT_DOUBLE_EQ(GetTripStatistics().odometer, 6);
  EXPECT_DOUBLE_EQ(GetTripStatistics().movingTime, 3);

  ResetTripComputer();
  EXPECT_EQ(GetTripStatistics().maxSpeed, 0);
  EXPECT_DOUBLE_EQ(GetTripStatistics().tripOdometer, 6);
}

TEST_F(FixStoreTest, TheSpeedIsSmoothedUntilThereIsAGap) {
  for (int second = 0; second <= 6; ++second) SolveAt(second, 3);
  SolveAt(7, 12);
  EXPECT_FLOAT_EQ(GetTripStatistics().maxSpeed, 6);
  SolveAt(19, 2);
  SolveAt(20, 12);
  EXPECT_FLOAT_EQ(GetTripStatistics().maxSpeed, 12);
}

TEST_F(FixStoreTest, RecentFixesLieOneIntervalApart) {
  WriteSettings(setting::FixHistoryInterval, 10);
  for (int second = 0; second <= 25; ++second) SolveAt(second, 0);
  std::vector<double> times;
  for (int age = 0; GetRecentFix(age); ++age) times.push_back(GetRecentFix(age)->time.seconds);
  EXPECT_EQ(times, (std::vector<double>{25, 22, 11, 0}));

  for (int second = 26; second <= 300; ++second) SolveAt(second, 0);
  EXPECT_EQ(GetRecentFix(20)->time.seconds, 297 - 19 * 11);
  EXPECT_FALSE(GetRecentFix(21) || GetRecentFix(-1));
}

TEST_F(FixStoreTest, ATypedPositionZeroesTheOdometersAndDrawsNoTrack) {
  SolveAt(0, 5);
  SolveAt(1, 5);
  ClearTrackLog();
  StoreManualFix(MakeFix(Degrees(0, 0)));
  EXPECT_EQ(GetTripStatistics().odometer, 0);
  EXPECT_FALSE(GetVelocityRecord());
  SolveAt(2, 5);
  EXPECT_EQ(GetTrackExtent().count, 0);
  SolveAt(3, 5);
  EXPECT_EQ(GetTrackExtent().count, 1);
}

using TrackLogTest = FixStoreTest;

TEST_F(TrackLogTest, AFixedModeRecordsByTheLargeUnit) {
  WriteSettings(setting::TrackMode, TrackMode::EveryUnit);
  WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  for (const double north : {0, 0, 998, 1002, 1900}) DeliverFix(Offset(kStart, north, 0));
  EXPECT_EQ(GetTrackExtent().count, 2);
  EXPECT_NEAR(GetTrackExtent().length, 1002, 1);
  WriteSettings(setting::TrackMode, TrackMode::Off);
  DeliverFix(Offset(kStart, 5000, 0));
  EXPECT_EQ(GetTrackExtent().count, 2);
}

TEST_F(TrackLogTest, AnAutomaticModeRecordsOnlyBendsAndTheEnd) {
  for (int north = -12; north <= 600; north += 12) DeliverFix(Offset(kStart, north, 0), 1, 0);
  EXPECT_EQ(GetTrackExtent().count, 1);
  const LatLon corner = Offset(kStart, 600, 0);
  const WeekTime timeAtCorner = GetCurrentFix()->time;
  for (int east = 12; east <= 300; east += 12) {
    Advance(std::chrono::seconds(12));
    DeliverFix(Offset(corner, 0, east), 1, kHalfPi);
  }
  FinishTrackRecording();

  const auto track = GetTrackPoints();
  ASSERT_EQ(track.size(), 3);
  EXPECT_LT(ComputeDistanceBearing(track[1].Position(), corner).length, 1);
  EXPECT_EQ(track[1].time, timeAtCorner);
  EXPECT_NEAR(GetTrackExtent().length, 900, 3);
}

TEST_F(TrackLogTest, AnAutomaticModeKeepsACornerOnASlope) {
  const LatLon corner = Offset(kStart, 624, 0);
  for (int way = -12; way <= 900; way += 12) {
    const bool turned = way > 624;
    const LatLon place = turned ? Offset(corner, 0, way - 624) : Offset(kStart, way, 0);
    DeliverFix(MakeFix(place, static_cast<float>(0.1 * way)), MakeVelocity(1, turned ? kHalfPi : 0));
  }
  EXPECT_TRUE(std::ranges::any_of(GetTrackPoints(), [corner](const TrackPoint& point) {
    return ComputeDistanceBearing(point.Position(), corner).length < 1;
  }));
}

TEST_F(TrackLogTest, ALongStopKeepsItsTimesInTwoPointsAndAddsNoWay) {
  DeliverFix(kStart);
  for (const double days : {0.0, 0.4, 7.0}) {
    SCOPED_TRACE(days);
    ClearTrackLog();
    LatLon place = kStart;
    const auto goOn = [&](double north, double east) {
      Advance(std::chrono::seconds(10));
      DeliverFix(place = Offset(place, north, east), 1);
    };
    for (int step = 0; step < 50; ++step) goOn(12, 0);
    const LatLon stop = place;
    const WeekTime began = GetCurrentFix()->time;
    for (int fix = 0; fix < days * 8640; ++fix) goOn(0, 0);
    const WeekTime ended = GetCurrentFix()->time;
    for (int step = 0; step < 50; ++step) goOn(0, 12);
    FinishTrackRecording();

    std::vector<TrackPoint> there = GetTrackPoints();
    std::erase_if(
        there, [stop](const TrackPoint& point) { return ComputeDistanceBearing(point.Position(), stop).length > 1; });
    ASSERT_FALSE(there.empty());
    EXPECT_EQ(there.front().time, began);
    EXPECT_LE(ended - there.back().time, 7200);
    EXPECT_LE(there.size(), 3);
    EXPECT_EQ(GetTrackCorners().size(), 3);
    EXPECT_NEAR(GetTrackExtent().length, 1188, 2);
  }
}

TEST_F(TrackLogTest, AUnitThatStandsLeavesNoWayWhereItsPositionWanders) {
  for (const auto& [mode, metres] : {std::pair{TrackMode::AutoCoarse, 6}, {TrackMode::AutoFine, 3}}) {
    WriteSettings(setting::TrackMode, mode);
    ClearTrackLog();
    for (double turn = 0; turn < 1000; turn += 0.05) {
      Advance(std::chrono::seconds(10));
      const LatLon place = Offset(kStart, metres * std::sin(turn), metres * std::cos(1.3 * turn));
      DeliverFix(MakeFix(place, static_cast<float>(100 + 8 * std::sin(0.7 * turn))));
    }
    EXPECT_LE(GetTrackExtent().count, 3);
    EXPECT_LT(GetTrackExtent().length, 30);
  }
}

TEST_F(TrackLogTest, AFullLogKeepsItsLengthFarFromTheEquator) {
  for (int i = 0; i < 2 * kTrackCapacity + 7; ++i) AppendTrackPoint(MakeFix(Offset(kStart, 0, 100.0 * i)));
  EXPECT_EQ(GetTrackExtent().head, 6);
  EXPECT_NEAR(GetTrackExtent().length, 199900, 100);
  EXPECT_EQ(GetTrackPoints().front(), GetTrackPoint(7));
  EXPECT_FALSE(GetTrackPoint(kTrackCapacity));
}

}  // namespace
}  // namespace plotvista::test
