#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/navigate/clear_memory.h"
#include "core/navigate/nearest.h"
#include "core/values/signal_level.h"
#include "tests/support/core/recording_map.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

const LatLon kHome = Degrees(47, 8);

class WaypointTest : public testing::Test, public TestCore {};

TEST_F(WaypointTest, AStoredWaypointIsTidied) {
  PutWaypoint({.name = "AB      ", .symbol = 200, .kind = WaypointKind::Marked}, 3);
  EXPECT_EQ(GetWaypoint(3), (WaypointRecord{.name = "AB", .kind = WaypointKind::Marked}));
  EXPECT_EQ(TrimWaypointName("        "), " ");
  EXPECT_EQ(FindWaypointByName("AB"), 3);
  EXPECT_FALSE(FindWaypointByName("AB      "));
  EXPECT_FALSE(InsertWaypointAt({.name = "OTHER"}, 3));
  for (const int slot : {-1, kWaypointSlotCount}) {
    EXPECT_FALSE(InsertWaypointAt({}, slot) || GetWaypoint(slot) || GetWaypointLongName(slot) || DeleteWaypoint(slot));
  }
}

TEST_F(WaypointTest, TheListOfNamesFollowsEveryChange) {
  for (const char* name : {"b", "ABC", "\xC4", "AB", "Z"}) AddTestWaypoint(name, kHome);
  PutWaypoint({.name = "AA"}, kMapPointSlot);
  EXPECT_THAT(GetSortedWaypointList(), ElementsAre(3, 1, 4, 0, 2));
  PutWaypoint({.name = "A"}, 4);
  DeleteWaypoint(0);
  EXPECT_THAT(GetSortedWaypointList(), ElementsAre(4, 3, 1, 2));
  EXPECT_EQ(FindWaypointByNamePrefix("AB      "), 3);
  EXPECT_EQ(FindWaypointByNamePrefix("ABCD", 3), 1);
  EXPECT_FALSE(FindWaypointByNamePrefix("ABCD"));
}

TEST_F(WaypointTest, FullTablesRefuseUntilThereIsRoom) {
  for (int slot = 0; slot < kUserWaypointCount; ++slot) {
    ASSERT_EQ(AddWaypoint({.name = "W"}), slot);
    ASSERT_EQ(SetWaypointLongName(slot, "Long  "), slot < kLongNameCount);
  }
  EXPECT_FALSE(AddWaypoint({.name = "W"}));
  EXPECT_TRUE(SetWaypointLongName(7, "Changed"));
  EXPECT_TRUE(DeleteWaypoint(5));
  EXPECT_TRUE(SetWaypointLongName(900, "Now it fits"));
  EXPECT_EQ(AddWaypoint({.name = "W"}), 5);
  EXPECT_FALSE(GetWaypointLongName(5));
  EXPECT_EQ(GetWaypointLongName(6)->View(), "Long");
}

TEST_F(WaypointTest, TheNearestComesFirst) {
  EXPECT_TRUE(SortWaypointsByDistanceFromFix().empty());
  AddTestWaypoint("A", Degrees(-47, -172));
  AddTestWaypoint("B", Offset(kHome, 0, 0.5));
  AddTestWaypoint("C", Offset(kHome, -0.2, 0));
  AddTestWaypoint("D", Offset(kHome, 900, 0));
  DeliverFix(kHome);
  EXPECT_THAT(SortWaypointsByDistanceFromFix(), ElementsAre(2, 1, 3, 0));
  EXPECT_FLOAT_EQ(ComputeDistanceKey(kHome, Degrees(-47, -172)), 4);
}

TEST(SignalLevel, SkipsLevelOne) {
  const std::pair<int, int> cases[] = {{3, 0}, {4, 2}, {6, 3}, {201, 19}, {202, 20}, {65535, 20}};
  for (const auto& [signal, level] : cases) EXPECT_EQ(SignalLevelIndex(signal), level);
  EXPECT_EQ(SignalLevelIndex(4, true), 4);
}

class RouteTest : public WaypointTest {
 protected:
  const int a = AddTestWaypoint("A", kHome);
  const int b = AddTestWaypoint("B", Offset(kHome, 1000, 0));
  const int c = AddTestWaypoint("C", Offset(kHome, 1000, 500));
};

TEST_F(RouteTest, AReversedRouteRunsFromItsOtherEnd) {
  AddTestRoute(2, {a, b, c});
  const RouteLeg forward = GetRoutePoint(2, 1)->leg;
  ASSERT_TRUE(ReverseRoute(2));
  EXPECT_EQ(GetRouteCurrentPoint(2), 0);
  const NavigationLeg first = *GetRoutePoint(2, 0);
  EXPECT_EQ(first.from.slot, c);
  EXPECT_EQ(first.to.slot, b);
  EXPECT_EQ(first.leg, (RouteLeg{forward.length, forward.reverseCourse, forward.initialCourse}));
  EXPECT_FALSE(SetRouteCurrentPoint(2, 2));
  ReverseRoute(2);
  EXPECT_EQ(GetRoute(2)->currentLeg, 0);
}

TEST_F(RouteTest, BadLegsAreRefusedAndAnAbandonedRouteLeavesNothing) {
  const RouteLeg leg{.length = 10};
  EXPECT_FALSE(AppendRouteLeg(0, leg, {a}, {a}));
  EXPECT_FALSE(AppendRouteLeg(0, {.length = 0.5F}, {a}, {b}));
  EXPECT_FALSE(AppendRouteLeg(kRouteCount, leg, {a}, {b}));
  EXPECT_FALSE(CommitRoute(0));
  for (int i = 0; i < kMaxRouteLegs; ++i) ASSERT_TRUE(AppendRouteLeg(0, leg, {a}, {b}));
  EXPECT_FALSE(AppendRouteLeg(0, leg, {a}, {b}));

  ClearRoute(0);
  EXPECT_TRUE(AppendRouteLeg(0, leg, {b}, {c}) && CommitRoute(0));
  EXPECT_FALSE(AppendRouteLeg(0, leg, {c}, {a}));
  EXPECT_FALSE(BuildRoute(0, std::vector<RoutePointRef>{{a}, {b}, {b}}));
  EXPECT_THAT(GetRoute(0)->points, ElementsAre(RoutePointRef{b}, RoutePointRef{c}));
}

TEST_F(RouteTest, AWaypointIsProtectedWhileAnyRouteUsesIt) {
  AddTestRoute(0, {a, b});
  BuildRoute(1, std::vector<RoutePointRef>{{b}, {.slot = c, .kind = RoutePointKind::Found}});
  ClearRoute(0);
  EXPECT_TRUE(DeleteWaypoint(a));
  EXPECT_FALSE(DeleteWaypoint(b));
  EXPECT_TRUE(DeleteWaypoint(c));
}

TEST_F(RouteTest, ClearingEndsNavigationAndTellsTheMap) {
  RecordingMap map;
  AddTestRoute(0, {a, b});
  SetWaypointLongName(a, "Home");
  StartRouteNavigation(0);
  DeliverFix(kHome);
  ClearAllRoutes();
  EXPECT_FALSE(GetNavigationData() || GetActiveRoute() || GetRoute(0));
  EXPECT_EQ(CountUserWaypoints(), 3);

  GoToWaypoint(c);
  EXPECT_TRUE(map.icons.at(kGoToStartSlot));
  EXPECT_TRUE(map.cursorLineErased);
  map.changes = {};
  ClearAllWaypointsAndRoutes();
  EXPECT_FALSE(GetTargetWaypoint() || GetWaypointLongName(a));
  EXPECT_EQ(CountUserWaypoints(), 0);
  EXPECT_EQ(map.icons, (std::map<int, bool>{{a, false}, {b, false}, {c, false}, {kGoToStartSlot, false}}));
  EXPECT_TRUE(map.changes.Has({MapChange::Content, MapChange::OverlayGeometry}));
}

}  // namespace
}  // namespace plotvista::test
