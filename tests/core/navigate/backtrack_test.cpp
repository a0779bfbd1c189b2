#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

#include "base/angles.h"
#include "core/navigate/backtrack_route.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

const LatLon kHome = Degrees(47, 8);

class BacktrackTest : public testing::Test, public TestCore {
 protected:
  static void Record(double north, double east) { AppendTrackPoint(MakeFix(Offset(kHome, north, east))); }
};

TEST_F(BacktrackTest, TrackBackPicksPointsApartAndSuspendsRecordingOnlyWhileItRuns) {
  WriteSettings(setting::TrackMode, TrackMode::AutoFine);
  for (int i = 0; i < 3; ++i) Record(5.0 * i, 0);
  EXPECT_FALSE(StartTrackBack());
  EXPECT_EQ(ReadSettings(setting::TrackMode), TrackMode::AutoFine);

  for (int i = 3; i < 10; ++i) Record(5.0 * i, 0);
  ASSERT_TRUE(StartTrackBack());
  EXPECT_EQ(ReadSettings(setting::TrackMode), TrackMode::Off);
  EXPECT_EQ(GetTrackBackLegCount(), 2);
  EXPECT_EQ(GetWaypoint(kTrackBackEndSlot)->position, GetTrackPoint(5)->Position());
  EXPECT_FALSE(ComputeTrackBackLeg(2) || SetTrackBackPoint(2) || DeleteWaypoint(kTrackBackEndSlot));

  DeliverFix(Offset(kHome, 40, 0));
  ResetTrackBack();
  EXPECT_FALSE(GetNavigationData() || GetTrackBackPoint());
  EXPECT_EQ(ReadSettings(setting::TrackMode), TrackMode::AutoFine);

  StartTrackBack();
  ASSERT_TRUE(SaveMemoryFile());
  Restart();
  EXPECT_EQ(ReadSettings(setting::TrackMode), TrackMode::AutoFine);
}

TEST_F(BacktrackTest, TheTrackGoesOnWhereTheWayBackEnds) {
  const struct {
    const char* name;
    double end;  ///< Metres from the track's start
    std::function<void()> meanwhile;
    bool goesOn;
  } cases[] = {{"halfway", 250, [] {}, false},
               {"just short of the start", 4, [] {}, true},
               {"beyond it", -20, [] {}, true},
               {"switched off by the user", -20, [] { ChooseTrackMode(TrackMode::Off); }, false},
               {"a feature is being logged", -20, [] { SuspendTrackRecording(TrackPause::FeatureLogging); }, false}};
  for (const auto& [name, end, meanwhile, goesOn] : cases) {
    SCOPED_TRACE(name);
    ResumeTrackRecording({TrackPause::TrackBack, TrackPause::FeatureLogging});
    ChooseTrackMode(TrackMode::EveryHundredth);
    ClearTrackLog();
    for (double north = 0; north <= 500; north += 4) DeliverFix(Offset(kHome, north, 0), 4);
    const int count = GetTrackExtent().count;
    ASSERT_TRUE(StartTrackBack());
    meanwhile();
    for (double north = 500; north >= end; north -= 4) DeliverFix(Offset(kHome, north, 0), 4, kPi);
    EXPECT_LE(GetTrackExtent().count, count + 3) << "the way back is not recorded";
    for (double east = 0; east <= 200; east += 4) DeliverFix(Offset(kHome, end, east), 4, kHalfPi);
    EXPECT_EQ(GetTrackExtent().count > count + 5, goesOn);
  }
}

TEST_F(BacktrackTest, TrackBackLeadsRoundTheLastCorner) {
  WriteSettings(setting::TrackMode, TrackMode::AutoCoarse);
  for (int north = 0; north <= 500; north += 10) DeliverFix(Offset(kHome, north, 0), 10);
  EXPECT_TRUE(StartTrackBack()) << "so far there was no corner";
  ResetTrackBack();
  for (int east = 10; east <= 500; east += 10) DeliverFix(Offset(kHome, 500, east), 10, kHalfPi);
  ASSERT_TRUE(StartTrackBack());
  const LatLon target = GetWaypoint(*GetTargetWaypoint())->position;
  EXPECT_LT(ComputeDistanceBearing(target, Offset(kHome, 500, 0)).length, 20);
}

TEST_F(BacktrackTest, TheWayBackOverAHillTurnsOnlyAtItsCorners) {
  for (const TrackMode mode : {TrackMode::AutoCoarse, TrackMode::AutoFine}) {
    ClearTrackLog();
    WriteSettings(setting::TrackMode, mode);
    const LatLon corner = Offset(kHome, 720, 0);
    for (int way = 0; way <= 1440; way += 12) {
      const LatLon place = way > 720 ? Offset(corner, 0, way - 720) : Offset(kHome, way, 0);
      DeliverFix(MakeFix(place, static_cast<float>(100 + 0.2 * std::min(way, 1440 - way))),
                 MakeVelocity(1, way > 720 ? kHalfPi : 0));
    }
    EXPECT_GT(GetTrackExtent().count, 30) << "it has a profile";
    FinishTrackRecording();
    ASSERT_TRUE(SaveMemoryFile());
    Restart();

    ASSERT_TRUE(StartTrackBack());
    EXPECT_EQ(GetTrackBackLegCount(), 2);
    EXPECT_LT(ComputeDistanceBearing(GetWaypoint(kTrackBackEndSlot)->position, corner).length, 1);
    ResetTrackBack();
    EXPECT_EQ(CreateBacktrackRoute(), 3);
  }
}

TEST_F(BacktrackTest, ARouteMadeUnderWayCostsTheTrackNoCorner) {
  WriteSettings(setting::TrackMode, TrackMode::AutoCoarse);
  for (const int toCorner : {0, 10, 20, 50}) {
    ClearTrackLog();
    for (int north = 0; north <= 500; north += 2) {
      DeliverFix(Offset(kHome, north, 0), 1.4F);
      if (north == 500 - toCorner) {
        EXPECT_EQ(CreateBacktrackRoute(), 2);
      }
    }
    for (int east = 2; east <= 500; east += 2) DeliverFix(Offset(kHome, 500, east), 1.4F, kHalfPi);

    ASSERT_TRUE(StartTrackBack());
    EXPECT_EQ(GetTrackBackLegCount(), toCorner < 50 ? 2 : 3) << "it passes where the route was made";
    EXPECT_LT(ComputeDistanceBearing(GetWaypoint(*GetTargetWaypoint())->position, Offset(kHome, 500, 0)).length, 11)
        << toCorner;
    EXPECT_LT(GetTrackExtent().length, 1000) << "it never goes back";
    ResetTrackBack();
  }
}

TEST_F(BacktrackTest, ThePlaceWhereARouteWasMadeIsOnTheNextOne) {
  const LatLon door = Offset(kHome, 500, 30);
  for (const TrackMode mode : {TrackMode::AutoCoarse, TrackMode::AutoFine, TrackMode::EveryTenth}) {
    WriteSettings(setting::TrackMode, mode);
    ClearTrackLog();
    for (int north = 0; north <= 500; north += 2) DeliverFix(Offset(kHome, north, 0), 1.4F);
    for (int east = 2; east <= 30; east += 2) DeliverFix(Offset(kHome, 500, east), 1.4F, kHalfPi);
    for (const double wander : {2, 0}) {
      for (int second = 0; second < 300; ++second) DeliverFix(Offset(door, 0, wander), 0);
      EXPECT_GT(CreateBacktrackRoute(), 0);
    }
    for (int east = 28; east >= 0; east -= 2) DeliverFix(Offset(kHome, 500, east), 1.4F, 3 * kHalfPi);
    for (int north = 502; north <= 1000; north += 2) DeliverFix(Offset(kHome, north, 0), 1.4F);

    const int route = *FindFreeRoute();
    EXPECT_GT(CreateBacktrackRoute(), 0);
    EXPECT_EQ(std::ranges::count_if(GetRoute(route)->points,
                                    [door](RoutePointRef point) {
                                      return ComputeDistanceBearing(door, GetWaypoint(point.slot)->position).length < 5;
                                    }),
              1)
        << static_cast<int>(mode);
  }
}

TEST_F(BacktrackTest, ARouteMadeAtACornerGivesTheNextOneNoShortLeg) {
  WriteSettings(setting::TrackMode, TrackMode::EveryTenth);
  Record(0, 0);
  Record(300, 0);
  for (const double further : {3, 4, 5}) {
    DeliverFix(Offset(kHome, 300 + further, 0));
    EXPECT_EQ(CreateBacktrackRoute(), 3);
  }
  DeliverFix(Offset(kHome, 300, 400));
  EXPECT_EQ(CreateBacktrackRoute(), 3);
}

TEST_F(BacktrackTest, AShortTrackBecomesARoutePointForPoint) {
  DeliverFix(kHome);
  ClearTrackLog();
  EXPECT_EQ(CreateBacktrackRoute(), 0);
  EXPECT_EQ(GetTrackExtent().count, 0) << "there is no trail to close";
  StoreManualFix(MakeFix(Degrees(0, 0)));
  for (int i = 0; i < 20; ++i) Record(50.0 * i, 0);
  EXPECT_EQ(CreateBacktrackRoute(), 20) << "a typed position does not close the trail";
  DeliverFix(GetTrackPoints().back().Position());
  EXPECT_EQ(CreateBacktrackRoute(), 20) << "the closing point repeats the last one";

  const RouteRecord route = *GetRoute(1);
  EXPECT_EQ(GetWaypoint(route.points.front().slot)->name, "T02P01");
  EXPECT_EQ(GetWaypoint(route.points.front().slot)->position, GetTrackPoint(0)->Position());
  EXPECT_EQ(GetWaypoint(route.points.back().slot)->name, "T02P20");
}

TEST_F(BacktrackTest, ALongTrackKeepsItsCornersAndItsLength) {
  std::mt19937 random(3);
  const auto noise = [&] { return static_cast<double>(random() % 200) / 100 - 1; };
  for (const int pointsPerSide : {8, 200}) {
    ClearTrackLog();
    std::vector<LatLon> corners;
    for (int side = 0; side < 10; ++side) {
      const double north = 3000.0 * ((side + 1) / 2), east = 3000.0 * (side / 2);
      corners.push_back(Offset(kHome, north, east));
      for (int i = 0; i < pointsPerSide; ++i) {
        const double along = 3000.0 * i / pointsPerSide;
        Record(north + (side % 2 == 0 ? along : noise()), east + (side % 2 == 0 ? noise() : along));
      }
    }
    const int route = *FindFreeRoute();
    ASSERT_GE(CreateBacktrackRoute(), 11);
    const RouteRecord record = *GetRoute(route);
    for (const LatLon corner : corners) {
      EXPECT_TRUE(std::ranges::any_of(record.points, [&](RoutePointRef point) {
        return ComputeDistanceBearing(corner, GetWaypoint(point.slot)->position).length < 60;
      }));
    }
    double length = 0;
    for (const RouteLeg& leg : record.legs) length += leg.length;
    EXPECT_NEAR(length / GetTrackExtent().length, 1, 0.02);
  }
}

TEST_F(BacktrackTest, AnyTrackFitsARouteOrLeavesNothingBehind) {
  for (int i = 0; i < 500; ++i) Record(0, 0);
  EXPECT_EQ(CreateBacktrackRoute(), 0);
  EXPECT_EQ(CountUserWaypoints(), 0);

  for (int i = 0; i < kTrackCapacity; ++i) Record(i * 10.0, i % 2 * 5000.0);
  const int count = CreateBacktrackRoute();
  EXPECT_GE(count, 2);
  EXPECT_EQ(GetRoute(0)->points.size(), count);

  while (CountUserWaypoints() < kUserWaypointCount - 30) AddTestWaypoint("FILL", kHome);
  EXPECT_EQ(CreateBacktrackRoute(), 0);
  EXPECT_FALSE(GetRoute(1));
}

}  // namespace
}  // namespace plotvista::test
