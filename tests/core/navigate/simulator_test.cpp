#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "base/angles.h"
#include "core/editing/waypoint_editing.h"
#include "core/fields/nav_fields.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

const LatLon kHome = Degrees(47, 8);
constexpr double kStepSeconds = 0.7;
constexpr double kMile = 1610.43;  // A nominal mile of arc on the sphere of navigation

class SimulatorTest : public testing::Test, public TestCore {
 protected:
  void SetUp() override {
    StoreManualFix(MakeFix(kHome));
    WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
    WriteSettings(setting::ArrivalPreset, 2);
    WriteSettings(setting::ArrivalDistance, 30);
  }

  void Step(int count = 1) {
    for (int i = 0; i < count; ++i) {
      Advance(FromSeconds(kStepSeconds));
      DeviceClock::Instance().CountRefresh();
      RunSimulatorStep();
      while (const auto notice = TakeAlarmNotice()) notices.emplace_back(notice->text.View());
    }
  }

  static void Steer(float speed, double heading) {
    ASSERT_TRUE(StartSimulator({SimulatorMode::User, speed, static_cast<float>(heading), true}));
  }

  std::vector<std::string> notices;
};

TEST_F(SimulatorTest, DrivesRoundItsRouteAndStartsAgain) {
  ASSERT_TRUE(StartSimulator({}));
  const RouteRecord route = *GetRoute(kSimulatorRoute);
  EXPECT_NEAR(route.legs[0].length, 3 * kMile, 5);
  EXPECT_NEAR(route.legs[2].length, 2 * kMile, 5);

  std::vector<std::string> targets;
  float widestSwing = 0;
  int steps = 0;
  for (LatLon before = kHome; targets.size() < 4; before = GetCurrentFix()->position) {
    ASSERT_LT(++steps, 3000);
    Step();
    const NavigationData data = *GetNavigationData();
    if (targets.empty() || data.targetName != targets.back()) {
      targets.emplace_back(data.targetName.View());
      EXPECT_LT(ComputeDistanceBearing(data.position, data.from).length, 16) << "the leg changed far from its start";
    }
    ASSERT_NEAR(WrapToPi(*GetVelocityRecord()->course - ComputeDistanceBearing(before, data.position).initialCourse), 0,
                1e-3);
    if (data.leg == 0) {  // Due north, so the cross-track error is the distance from the meridian.
      const double east =
          (data.position.longitude - kHome.longitude) * kMeanEarthRadius * std::cos(data.position.latitude);
      ASSERT_NEAR(data.leftOfTrack ? -data.crossTrack : data.crossTrack, east, 0.01);
      widestSwing = std::max(widestSwing, data.crossTrack);
    }
  }
  EXPECT_THAT(targets, ElementsAre("SIM002", "SIM003", "SIM001", "SIM002"));
  EXPECT_THAT(notices, ElementsAre("WITHIN  30m OF SIM002", "WITHIN  30m OF SIM003", "WITHIN  30m OF SIM001"));
  EXPECT_GT(widestSwing, 3);
  EXPECT_LT(widestSwing, 30);

  const double driven = 11.176 * kStepSeconds * steps;
  EXPECT_NEAR(driven / ((5 + std::sqrt(13)) * kMile), 1, 0.005);
  EXPECT_NEAR(GetTripStatistics().odometer / driven, 1, 0.005);
  EXPECT_GE(GetTrackExtent().count, 3);

  ASSERT_TRUE(GoToWaypoint(*FindWaypointByNamePrefix("SIM003")));
  StopSimulator();
  EXPECT_FALSE(GetStatus().HasAny({Status::SimulatorRunning, Status::GpsTimeKnown}));
  EXPECT_FALSE(GetRoute(kSimulatorRoute) || GetTargetWaypoint() || GetVelocityRecord());
  EXPECT_EQ(CountUserWaypoints(), 0);
}

TEST_F(SimulatorTest, DrivesBackAlongItsOwnTrack) {
  for (const double heading : {0.0, kHalfPi, 0.0}) {
    Steer(20, heading);
    Step(50);
  }
  FinishTrackRecording();
  const auto track = GetTrackPoints();
  ASSERT_EQ(track.size(), 4);
  ASSERT_TRUE(StartTrackBack());

  std::vector<std::string> targets;
  for (int steps = 0; targets.empty() || targets.back() != "ARRIVED"; ++steps) {
    ASSERT_LT(steps, 400);
    const LatLon target = GetWaypoint(*GetTargetWaypoint())->position;
    Steer(10, ComputeDistanceBearing(GetCurrentFix()->position, target).initialCourse);
    Step();
    const NavigationData data = *GetNavigationData();
    ASSERT_EQ(data.targetKind, TargetKind::TrackBack);
    ASSERT_EQ(data.from, track[3 - data.leg].Position());
    ASSERT_EQ(data.target, track[2 - data.leg].Position());
    ASSERT_EQ(GetWaypoint(kTrackBackStartSlot)->position, data.from);
    ASSERT_NEAR(data.desiredTrack, data.leg == 1 ? 3 * kHalfPi : kPi, 0.01);
    ASSERT_LT(data.crossTrack, 7.1);
    if (data.distance > 100) {
      ASSERT_NEAR(ComputeCourseToSteer(data, data.position), data.desiredTrack, 0.05);
    }
    if (targets.empty() || data.targetName != targets.back()) targets.emplace_back(data.targetName.View());
  }
  EXPECT_THAT(targets, ElementsAre("BP0003", "BP0002", "BP0001", "ARRIVED"));
  EXPECT_THAT(notices, ElementsAre("WITHIN  30m OF BP0001")) << "only the track's start is a place";
  std::vector<TrackPoint> recorded = GetTrackPoints();
  ASSERT_EQ(recorded.size(), track.size() + 1) << "of the way back only the arrival";
  EXPECT_LT(ComputeDistanceBearing(recorded.back().Position(), track.front().Position()).length, 10);
  recorded.pop_back();
  EXPECT_EQ(recorded, track);
}

TEST_F(SimulatorTest, InUserModeItKeepsItsHeadingIntoTheCrossTrackAlarmAndOut) {
  WriteSettings(setting::CrossTrackPreset, 3);
  WriteSettings(setting::CrossTrackLimit, 100);
  Steer(10, kHalfPi);
  GoToWaypoint(AddTestWaypoint("NORTH", Offset(kHome, 5000, 0)));
  Step(14);
  EXPECT_TRUE(notices.empty());
  Step(5);
  EXPECT_THAT(notices, ElementsAre("XTE EXCEEDS 100m"));
  EXPECT_FALSE(GetNavigationData()->leftOfTrack);
  Steer(10, -kHalfPi);
  Step(5);
  EXPECT_FALSE(IsAlarmActive(AlarmType::AlarmCrossTrack));

  const LatLon before = GetCurrentFix()->position;
  Advance(std::chrono::hours(1));
  Step();
  EXPECT_NEAR(ComputeDistanceBearing(before, GetCurrentFix()->position).length, 100, 0.01);
}

TEST_F(SimulatorTest, LeavesTheUsersRoutesAndWaypointsAlone) {
  StartSimulator({});
  const int second = *FindWaypointByName("SIM002");
  AddTestRoute(kSimulatorRoute, {*FindWaypointByName("SIM003"), second, *FindWaypointByName("SIM001")});
  StopSimulator();
  EXPECT_TRUE(GetRoute(kSimulatorRoute));

  ClearRoute(kSimulatorRoute);
  AddTestRoute(0, {second, AddTestWaypoint("MINE", kHome)});
  CreateWaypointRecord(FindWaypointByName("SIM003"), {kHome}, "SIM003");
  EXPECT_TRUE(StartSimulator({}));
  EXPECT_EQ(CountUserWaypoints(), 3);
  Step();
  EXPECT_FLOAT_EQ(GetVelocityRecord()->course.value(), 3 * kPi / 4);
}

TEST_F(SimulatorTest, NeedsAFixButRunsWithoutRoomForItsRoute) {
  while (CountUserWaypoints() < kUserWaypointCount - 2) AddTestWaypoint("FILL", kHome);
  EXPECT_FALSE(StartSimulator({}));
  EXPECT_TRUE(HasStatus(Status::SimulatorRunning));
  EXPECT_EQ(CountUserWaypoints(), kUserWaypointCount - 2);

  Restart();
  EXPECT_FALSE(StartSimulator({}));
  EXPECT_FALSE(HasStatus(Status::SimulatorRunning));
}

}  // namespace
}  // namespace plotvista::test
