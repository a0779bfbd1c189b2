#include <gtest/gtest.h>

#include "core/coords/coordinate_system.h"
#include "core/editing/route_editing.h"
#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/waypoint_icons.h"
#include "core/store/waypoint_store.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

const LatLon kHome = Degrees(47, 8);

/// The waypoints A to E lie 100 m apart, in the slots 0 to 4.
class Editing : public testing::Test, public TestCore {
 protected:
  Editing() {
    for (const char name : std::string_view("ABCDE")) {
      AddTestWaypoint({&name, 1}, Offset(kHome, 100 * (name - 'A' + 1), 0));
    }
    DeliverFix(kHome);
  }

  static RoutePoints Points(std::string_view names) {
    RoutePoints points;
    for (const char name : names) points.push_back({name - 'A'});
    return points;
  }
  static std::string Names(int route) {
    std::string names;
    for (const RoutePointRef& point : GetRoutePoints(route)) names += GetWaypointDisplayName(point.slot);
    return names;
  }
  static void Follow(std::string_view names, int leg) {
    ASSERT_TRUE(ReplaceRoutePoints(0, Points(names)));
    StartRouteNavigation(0);
    ASSERT_TRUE(SetRouteCurrentPoint(0, leg));
  }
  static std::string Target() { return GetWaypointDisplayName(GetTargetWaypoint().value_or(-1)); }
};

TEST(WaypointIcons, CodesLeadBackToTheirNumbers) {
  for (int icon = 0; icon < kWaypointIconCount; ++icon) {
    EXPECT_EQ(FindWaypointIconByCode(GetWaypointIconCode(icon)), icon);
  }
  EXPECT_EQ(GetWaypointIconCode(26), "aa");
  EXPECT_EQ(GetWaypointIconName(26), "Park");
  EXPECT_EQ(FindWaypointIconByCode("B"), 0);
  EXPECT_EQ(FindWaypointIconByCode("zz"), 105);
  EXPECT_EQ(GetWaypointIconCode(105), "a");
  EXPECT_EQ(GetWaypointIconName(42), "Default");
}

TEST_F(Editing, OnlyANameBeyondEightCharactersIsALongName) {
  const int slot = *CreateWaypointRecord({}, {kHome}, "Town Hall  ");
  EXPECT_EQ(GetWaypointDisplayName(slot), "Town Hall");
  EXPECT_EQ(*GetWaypointName(slot), "Town Hal");
  CreateWaypointRecord(slot, {kHome}, "Fountain ");
  EXPECT_EQ(GetWaypointLongName(slot), std::nullopt);
  CreateWaypointRecord(slot, {kHome}, "Station");
  const int road = *CreateWaypointRecord({}, {kHome}, "Station Road");
  EXPECT_EQ(*GetWaypointName(road), "Stati001") << "the first is taken";
  SetWaypointLongName(0, "A message");
  EXPECT_EQ(GetWaypointDisplayName(0), "A");

  while (AddWaypoint({.name = "FILL"})) continue;
  EXPECT_EQ(CreateWaypointRecord({}, {kHome}, "One too many"), std::nullopt);
}

TEST_F(Editing, AGoToFreesTheTemporaryPointsButNeverItsTarget) {
  ASSERT_TRUE(GoToPlace("Somewhere else", Offset(kHome, 0, 50), kMapPointSlot));
  ASSERT_TRUE(ReplaceGoTo(kMapPointSlot));
  EXPECT_FALSE(ReplaceGoTo(77));
  EXPECT_EQ(Target(), "Somewhere else");

  const int summit = *CreateWaypointRecord({}, {Offset(kHome, 0, 90), 1234}, "Summit");
  ASSERT_TRUE(ReplaceGoTo(summit));
  EXPECT_EQ(GetWaypoint(summit)->altitude, 1234);
  EXPECT_EQ(GetWaypoint(kMapPointSlot), std::nullopt);
}

TEST_F(Editing, PointsThatMakeNoLegAreDropped) {
  PutWaypoint({.name = "F", .position = Offset(kHome, 200.3, 0)}, 5);
  ASSERT_TRUE(ReplaceRoutePoints(3, Points("AABFGD")));
  EXPECT_EQ(Names(3), "ABD");
  EXPECT_NEAR(GetRouteLength(3), 300, 0.01);
}

TEST_F(Editing, AnEditKeepsTheUnitOnItsPartOfTheRoute) {
  const struct {
    const char* before;
    int leg;
    const char* after;
    const char* target;
  } cases[] = {
      {"ABCD", 2, "ABCD", "D"}, {"BCD", 1, "ABCD", "D"}, {"ABD", 1, "ABCD", "C"},  {"ABCD", 1, "ACD", "C"},
      {"ABCD", 1, "ABD", "D"},  {"ABCD", 2, "ABC", "C"}, {"ABAC", 2, "ABAD", "D"}, {"AB", 0, "A", ""},
  };
  for (const auto& c : cases) {
    Follow(c.before, c.leg);
    ReplaceRoutePoints(0, Points(c.after));
    EXPECT_EQ(Target(), c.target) << c.before << " to " << c.after;
  }
  EXPECT_EQ(GetActiveRoute(), std::nullopt);
}

TEST_F(Editing, AReversedRouteKeepsItsDirectionAndLeg) {
  Follow("BCDE", 0);
  ReverseRoute(0);
  SetRouteCurrentPoint(0, 2);
  ASSERT_TRUE(AppendRoutePoint(0, {0}));
  EXPECT_EQ(Names(0), "EDCBA");
  RemoveWaypointFromRoutes(3);
  EXPECT_EQ(Names(0), "ECBA");
  EXPECT_TRUE(GetRoute(0)->reversed);
  EXPECT_EQ(Target(), "B");

  PutWaypoint({.name = "A", .position = kHome}, 0);
  RebuildRoutesUsingWaypoint(0);
  EXPECT_EQ(Names(0), "ECBA");
  EXPECT_NEAR(GetRouteLength(0), 500, 0.01);
  EXPECT_EQ(Target(), "B");
}

TEST_F(Editing, ARouteOutlivesAWaypointThatLiesOnTheNextForAMoment) {
  Follow("ABC", 0);
  for (const double north : {200, 150}) {
    PutWaypoint({.name = "A", .position = Offset(kHome, north, 0)}, 0);
    RebuildRoutesUsingWaypoint(0);
    EXPECT_EQ(Target(), "B");
    EXPECT_NEAR(GetRouteLength(0), 300 - north, 0.01);
  }
}

TEST_F(Editing, RemovingAWaypointLeavesOtherRoutesAlone) {
  Follow("AB", 0);
  ReplaceRoutePoints(1, Points("CDCE"));
  ReplaceRoutePoints(2, Points("CD"));
  RemoveWaypointFromRoutes(2);
  EXPECT_EQ(Target(), "B");
  EXPECT_EQ(Names(1), "DE");
  EXPECT_EQ(GetRoute(2), std::nullopt);
  EXPECT_TRUE(DeleteWaypoint(2));
}

TEST_F(Editing, ADeletedRouteTakesItsOwnWaypointsAlong) {
  const RoutePointRef found{*CreateWaypointRecord({}, {Offset(kHome, 0, 100)}, "Found"), RoutePointKind::Found};
  const RoutePointRef shared{*CreateWaypointRecord({}, {Offset(kHome, 0, 200)}, "Shared"), RoutePointKind::Found};
  const RoutePointRef trail{AddTestWaypoint("T01P01", Offset(kHome, 0, 300))};
  const RoutePointRef marked{*CreateWaypointRecord({}, {Offset(kHome, 0, 400)}, "T01P02")};
  const RoutePointRef lookalike{AddTestWaypoint("T01P01X", Offset(kHome, 0, 500))};
  const int elsewhere = AddTestWaypoint("T01P03", kHome);
  ReplaceRoutePoints(0, {{0}, found, shared, trail, marked, lookalike});
  ReplaceRoutePoints(1, {{1}, shared});
  StartRouteNavigation(0);
  DeleteRoute(0);
  EXPECT_EQ(GetActiveRoute(), std::nullopt);
  EXPECT_FALSE(GetWaypoint(found.slot) || GetWaypoint(trail.slot));
  for (const int kept : {0, shared.slot, marked.slot, lookalike.slot, elsewhere})
    EXPECT_TRUE(GetWaypoint(kept)) << kept;
}

}  // namespace
}  // namespace plotvista::test
