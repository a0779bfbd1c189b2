#include <gtest/gtest.h>

#include <cmath>

#include "base/angles.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

const LatLon kHome = Degrees(47, 8);

class NavigationTest : public testing::Test, public TestCore {
 protected:
  const int home = AddTestWaypoint("HOME", kHome);
  const int north = AddTestWaypoint("NORTH", Offset(kHome, 1000, 0));
};

TEST_F(NavigationTest, AGoToNeedsAFixAndAWaypointAndEndsARoute) {
  AddTestRoute(0, {north, home});
  StartRouteNavigation(0);
  EXPECT_FALSE(GoToWaypoint(north));
  DeliverFix(kHome);
  EXPECT_FALSE(GoToWaypoint(500));
  EXPECT_EQ(GetTargetWaypoint(), home);

  const int other = AddTestWaypoint("OTHER", Offset(kHome, 0, 300));
  ASSERT_TRUE(GoToWaypoint(other));
  EXPECT_FALSE(GetNavigationData() || GetActiveRoute() || DeleteWaypoint(other));
  DeliverFix(Offset(kHome, 0, 100));
  RestartGoTo();
  EXPECT_NEAR(GetGoToLeg()->leg.length, 200, 0.01);

  CancelGoTo();
  EXPECT_EQ(ReadSettings(setting::NavigationMode), NavigationMode::None);
  EXPECT_FALSE(GetTargetWaypoint() || GetWaypoint(kGoToStartSlot));
  EXPECT_TRUE(DeleteWaypoint(other));
}

TEST_F(NavigationTest, TheResultsOfAFixBesideTheLeg) {
  DeliverFix(kHome);
  GoToWaypoint(north);
  DeliverFix(Offset(kHome, 600, -300), 10, 0);
  NavigationData data = *GetNavigationData();
  EXPECT_EQ(data.targetName, "NORTH");
  EXPECT_EQ(data.from, kHome);
  EXPECT_NEAR(data.distance, 500, 0.05);
  EXPECT_NEAR(data.bearing, std::atan2(3, 4), 1e-3);
  EXPECT_NEAR(data.crossTrack, 300, 0.05);
  EXPECT_TRUE(data.leftOfTrack && !data.turnLeft && data.nearLeg && !data.arrived);
  EXPECT_NEAR(data.vmg, 8, 0.01);
  EXPECT_NEAR(data.speedAlongLeg, 10, 0.01);
  EXPECT_NEAR(data.timeToGo, 62.5, 0.05);
  EXPECT_NEAR(data.eta, kStartTime.seconds + 62.5, 0.1);

  DeliverFix(Offset(kHome, 600, 300), 10, 2);
  data = *GetNavigationData();
  EXPECT_TRUE(!data.leftOfTrack && data.turnLeft);
  EXPECT_EQ(data.vmg + data.timeToGo + data.eta, 0);

  DeliverFix(Offset(kHome, 981, 0), 10, 0);
  EXPECT_EQ(GetNavigationData()->timeToGo, 0);
  DeliverFix(Offset(kHome, 1001, 50), 10, 0);
  EXPECT_TRUE(GetNavigationData()->arrived && GetNavigationData()->within200Feet);
}

TEST_F(NavigationTest, ALegEndsAtTheBisectorInsideATurnAndSquareOutside) {
  const struct {
    double turn;          ///< Degrees to the right
    double seenFromTurn;  ///< The fix's direction from the turning point, against the direction of travel
    bool passed;
    bool onNextLeg = false;  ///< Whether the unit goes along that, rather than on ahead
  } cases[] = {{0, 95, false},           {0, 85, true},           {0, -85, true},         {0, -95, false},
               {90, 140, false, true},   {90, 130, true, true},   {90, -85, true},        {90, -95, false},
               {-90, -140, false, true}, {-90, -130, true, true}, {-90, 85, true},        {-90, 95, false},
               {90, 130, false},         {-90, -130, false},      {155, 160, false},      {155, 160, true, true},
               {155, 174, false, true},  {160, 168, false, true}, {160, 160, true, true}, {170, 174, false},
               {178, 174, false, true},  {180, 174, false, true}};
  const LatLon turnPoint = GetWaypoint(north)->position;
  const int end = AddTestWaypoint("END", kHome);
  for (const double course : {0, 100, 200, 300}) {
    for (const auto& [turn, seenFromTurn, passed, onNextLeg] : cases) {
      PutWaypoint({.position = ProjectPosition(turnPoint, 1000, ToRadians(course + 180))}, home);
      PutWaypoint({.position = ProjectPosition(turnPoint, 1000, ToRadians(course + turn))}, end);
      AddTestRoute(0, {home, north, end});
      StartRouteNavigation(0);
      DeliverFix(ProjectPosition(turnPoint, 100, ToRadians(course + seenFromTurn)), 1,
                 static_cast<float>(ToRadians(course + (onNextLeg ? turn : 0))));
      EXPECT_EQ(GetNavigationData()->leg, passed ? 1 : 0)
          << course << ' ' << turn << ' ' << seenFromTurn << ' ' << onNextLeg;
    }
  }
}

TEST_F(NavigationTest, ALegEndsWhereTheUnitLeavesItsTargetAndNotWhereItTurnsBackOnTheWay) {
  struct Step {
    double north, east;  ///< of the turning point, to which the leg leads northwards
    double course;
    float speed = 1;
  };
  const struct {
    const char* name;
    double length;  ///< of the leg
    double turn;
    std::vector<Step> steps;
    bool passed;
  } cases[] = {
      {"back along the same road, from just short of its end", 1000, 180, {{-40, 3, 0}, {-75, 3, 180}}, true},
      {"back for something", 1000, 180, {{-100, 3, 0}, {-170, 3, 180}}, false},
      {"back for good", 1000, 180, {{-100, 3, 0}, {-200, 3, 180}}, true},
      {"a step back on the way up, off the line", 1000, 180, {{-600, 30, 0}, {-602, 30, 180}}, false},
      {"a hairpin that swings away below a hut", 1000, 20, {{-60, 0, 0}, {-40, -110, 180}}, false},
      {"past a farm, to the turn-off of its lane", 1000, 20, {{-50, 200, 0}, {60, 200, 0}}, false},
      {"past a village, for good", 1000, 20, {{-50, 200, 0}, {320, 200, 0}}, true},
      {"on by a road that first leads back", 1000, 90, {{-8, 0, 0}, {-25, -5, 190}}, true},
      {"still at the target", 1000, 180, {{-8, 0, 0}, {-12, 0, 180}}, false},
      {"a bend of the road across the bisector", 1000, 120, {{-300, 220, 50}}, false},
      {"the noise of the fixes at the start of a short leg", 40, 150, {{-40, 0, 0}, {-38, 12, 150}}, false},
      {"back from a leg that is shorter than the noise", 3, 180, {{-2, 0, 0}, {-25, 0, 180}, {-35, 0, 180}}, true},
      {"back past the start of a leg of a few metres", 8, 170, {{-1, 0, 0}, {-17, 1, 170}}, true},
      {"home from a leg of some steps that led aside", 20, 90, {{-8, 0, 0}, {-600, -30, 190}}, true},
      {"back along a line of stakes, to fetch more", 20, 0, {{-20, 0, 0}, {-120, 0, 180}}, false},
      {"a rest short of the turn", 1000, 180, {{-40, 0, 0}, {-60, 3, 0, 0.05}}, false},
      {"some steps during it", 1000, 180, {{-40, 0, 0}, {-50, 3, 180}}, false},
      {"a loop of the road on the way out", 1000, 165, {{-990, 0, 0}, {-900, 150, 100}}, false}};
  for (const LatLon turnPoint : {kHome, Degrees(-75, 180)}) {
    for (const auto& [name, length, turn, steps, passed] : cases) {
      SCOPED_TRACE(name);
      const int end = AddTestWaypoint("END", ProjectPosition(turnPoint, 1000, ToRadians(turn)));
      PutWaypoint({.position = turnPoint}, north);
      PutWaypoint({.position = Offset(turnPoint, -length, 0)}, home);
      AddTestRoute(0, {home, north, end});
      StartRouteNavigation(0);
      for (const Step& step : steps) {
        DeliverFix(Offset(turnPoint, step.north, step.east), step.speed, static_cast<float>(ToRadians(step.course)));
      }
      EXPECT_EQ(GetNavigationData()->leg, passed ? 1 : 0);

      SetRouteCurrentPoint(0, 0);
      DeliverFix(Offset(turnPoint, steps.back().north, steps.back().east), 1);
      EXPECT_EQ(GetNavigationData()->leg, steps.back().north > 0 ? 1 : 0) << "chosen again";
    }
  }
}

TEST_F(NavigationTest, OneFixCanPassSeveralLegs) {
  AddTestRoute(
      4, {home, north, AddTestWaypoint("N2", Offset(kHome, 2000, 0)), AddTestWaypoint("N3", Offset(kHome, 3000, 0))});
  StartRouteNavigation(4);
  DeliverFix(Offset(kHome, 2500, 10));
  EXPECT_EQ(GetNavigationData()->route, 4);
  EXPECT_EQ(GetNavigationData()->targetName, "N3");
  EXPECT_EQ(GetRouteCurrentPoint(4), 2);
}

}  // namespace
}  // namespace plotvista::test
