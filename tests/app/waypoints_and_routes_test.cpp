#include <gtest/gtest.h>

#include "core/editing/route_editing.h"
#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "shell/screens/navigation_page.h"
#include "tests/support/app/test_app.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

/// A day with the whole program, by keys alone. Its steps follow on from each other.
class WaypointsAndRoutes : public testing::Test, public TestApp {
 protected:
  void Begin() {
    WithStoredData([] {
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::NorthReference, NorthReference::True);
      WriteSettings(setting::TrackMode, TrackMode::EveryHundredth);
      WriteSettings(setting::ArrivalPreset, 1);
      WriteSettings(setting::ArrivalDistance, 20);
      WriteSettings(setting::GpsFixAlarmOn, false);
      WriteSettings(setting::ZoomLevel, 5);
      WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
      WriteSettings(setting::AntennaHeight, 1.931);  // 2 m with the antenna's own 0.069 m
    });
    StartAtPage(PageId::Map);
    Screen().Advance(std::chrono::seconds(15));  // Alarms wait that long.
    DeliverFix(here_);
  }

  void Menu(std::string_view line) { ChooseFromMenu(Screen(), line); }
  void Enter(std::string_view text) {
    Screen().Press(Key::Enter);
    Screen().Type(text);
    Screen().Press(Key::Enter);
  }
  /// From the start of the search: the user's waypoints, with any name.
  void ListWaypoints() { Screen().Press(Key::Enter, 2); }
  void LeaveSearch() { Screen().Press(Key::Escape, 3); }

  void WaypointMenu(int row, std::string_view line) {
    Menu("GOTO");
    ListWaypoints();
    Screen().Press(Key::Down, row);
    Menu(line);
  }
  static LatLon PlaceOf(std::string_view name) { return GetWaypoint(FindWaypointByName(name).value())->position; }

  /// In steps of at most 15 m, to just beyond the place. Gives the number of arrival alarms, which it acknowledges.
  int WalkTo(LatLon place) {
    const RouteLeg way = ComputeDistanceBearing(here_, place);
    int arrivals = 0;
    for (float left = way.length + 1; left > 0; left -= 15) {
      here_ = ProjectPosition(here_, std::min(left, 15.0F), way.initialCourse);
      DeliverFix(here_, 5, way.initialCourse);
      Screen().Refresh();
      arrivals += Screen().Shows("WITHIN");
      AcknowledgeAlarms();
    }
    return arrivals;
  }

  void MarkEditProjectAndDelete() {
    Screen().Press({Key::Mark, Key::Enter});
    WaypointMenu(0, "Edit WPT");
    Screen().Press(Key::Down, 2);
    Enter("CAMP");
    Screen().Press(Key::Down, 2);
    Enter("BY THE OAK");
    Screen().Press(Key::Enter);
    LeaveSearch();

    for (const char* bearing : {"00000", "09000", "18000"}) {
      Menu("Projection");
      Screen().Press(Key::Down);
      Enter("000020");
      Enter(bearing);
      Screen().Press({Key::Down, Key::Down, Key::Enter, Key::Enter});
    }
    EXPECT_LT(MetresBetween(PlaceOf("PRJ002"), Offset(kCrossroads, 0, 200)), 0.02);
    WaypointMenu(3, "Delete WPT");
    AnswerQuestion(Screen(), Answer::Yes);
    LeaveSearch();
    EXPECT_EQ(FindWaypointByName("PRJ003"), std::nullopt);
  }

  void GoToAndArrive() {
    Menu("GOTO");
    ListWaypoints();
    Screen().Choose("PRJ001");
    Screen().Press(Key::Enter);
    EXPECT_EQ(TargetName(), "PRJ001");
    EXPECT_EQ(WalkTo(PlaceOf("PRJ001")), 1);
  }

  void BuildRoute(std::string_view row, std::initializer_list<std::string_view> names) {
    Screen().Choose(row);
    for (const std::string_view name : names) {
      Screen().Press(Key::Enter);
      ListWaypoints();
      Screen().Choose(name);
    }
    Screen().Press({Key::Down, Key::Enter});
  }

  void BuildEditReverseFollowAndDelete() {
    Menu("Routes");
    BuildRoute("2 Empty", {"PRJ002", "CAMP"});
    BuildRoute("1 Empty", {"CAMP", "PRJ001"});
    Screen().Press({Key::Enter, Key::Down});
    Menu("Insert WPT");
    ListWaypoints();
    Screen().Choose("PRJ002");
    Menu("Save Route");
    Menu("Reverse Route");
    Menu("Activate Route");
    Screen().Press(Key::Down);
    Menu("Delete Route");
    AnswerQuestion(Screen(), Answer::Yes);
    EXPECT_EQ(CountRoutesInUse(), 1);
    Screen().Press(Key::Escape);

    EXPECT_EQ(TargetName(), "PRJ002");
    EXPECT_EQ(WalkTo(PlaceOf("PRJ002")), 1);
    WalkTo(Offset(here_, 0, -40));
    EXPECT_EQ(TargetName(), "CAMP");
  }

  void Backtrack() {
    Menu("Routes");
    Menu("Save Trk to Rte");
    Menu("Activate Backtrk");
    Screen().Press({Key::Enter, Key::Escape});
    WalkTo(PlaceOf("PRJ002"));
    const int leg = GetTrackBackPoint().value();
    EXPECT_GT(leg, 0);
    Menu("Routes");
    for (const bool isPassedMeanwhile : {true, false}) {
      SetTrackBackPoint(leg);
      Menu("Advance Leg");
      if (isPassedMeanwhile) SetTrackBackPoint(leg + 1);
      AnswerQuestion(Screen(), Answer::Yes);
      EXPECT_EQ(GetTrackBackPoint(), leg + 1);
    }
    Menu("Deactivate");
    Screen().Press({Key::Enter, Key::Down});
    EXPECT_FALSE(IsTrackBackActive());
    Menu("Activate Route");
    Screen().Press(Key::Escape);
  }

  void LayAPath() {
    Menu("Vert. Profile");
    Screen().Choose("Path Check");
    for (const Key direction : {Key::Down, Key::Left, Key::Up}) {
      Screen().Press(direction, 10);
      Screen().Press(Key::Survey);
      pathEnd_ = TheMapView().GetActiveViewPosition();
    }
    Menu("Save to Rte");
    Screen().Press(Key::Enter);
    EXPECT_TRUE(Screen().Front<NavigationPage>());
  }

  LatLon here_ = kCrossroads;
  LatLon pathEnd_;
};

TEST_F(WaypointsAndRoutes, AreMadeAndFollowedByKeysAndOutliveARestart) {
  Begin();
  MarkEditProjectAndDelete();
  GoToAndArrive();
  BuildEditReverseFollowAndDelete();
  Backtrack();
  LayAPath();

  StartAtPage(PageId::Map);
  EXPECT_EQ(*GetWaypointLongName(0), "BY THE OAK");
  for (const int slot : GetSortedWaypointList()) {
    EXPECT_NEAR(GetWaypoint(slot)->altitude, 98, 0.01) << GetWaypointName(slot)->View() << " is on the ground";
  }
  EXPECT_EQ(RouteNames(0), "PRJ001 PRJ002 CAMP");
  EXPECT_EQ(TargetName(), "CAMP");
  EXPECT_NEAR(GetRouteLength(0), 482.84, 0.05);
  EXPECT_TRUE(RouteNames(1).starts_with("T01P01 T01P02 T01P03")) << RouteNames(1);
  EXPECT_EQ(RouteNames(2), "P01T01 P01T02 P01T03");
  EXPECT_EQ(PlaceOf("P01T03"), pathEnd_);
}

TEST_F(WaypointsAndRoutes, ARouteStaysReversedAndActiveAfterAKill) {
  WithStoredData([this] {
    AddTestRoute(0, {AddTestWaypoint("P1", here_), AddTestWaypoint("P2", Offset(here_, 900, 0))});
  });
  Begin();
  Menu("Routes");
  Screen().Press(Key::Down);
  Menu("Reverse Route");
  Menu("Activate Route");
  Kill();
  StartAtPage(PageId::Map);
  EXPECT_EQ(RouteNames(0), "P2 P1");
  EXPECT_EQ(TargetName(), "P1");
}

TEST_F(WaypointsAndRoutes, TheMapOfARouteLeavesTheOrientationAndTheZoomToTheUser) {
  WithStoredData([this] {
    WriteSettings(setting::MapOrientation, MapOrientation::TrackUp);
    AddTestRoute(0, {AddTestWaypoint("P1", here_), AddTestWaypoint("P2", Offset(here_, 9000, 0))});
  });
  Begin();
  const auto viewRoute = [this] {
    Menu("Routes");
    Screen().Press(Key::Down);
    Menu("Map View Route");
    EXPECT_NE(TheMapView().GetZoomLevel(), 5);
  };
  viewRoute();
  Screen().Press({Key::Mark, Key::Enter});
  Kill();
  StartAtPage(PageId::Map);
  EXPECT_EQ(CountUserWaypoints(), 3);
  EXPECT_EQ(ReadSettings(setting::MapOrientation), MapOrientation::TrackUp);
  EXPECT_EQ(TheMapView().GetZoomLevel(), 5);

  viewRoute();
  Menu("Setup");
  Screen().Choose("Map Setup");
  Screen().Choose("Orientation");
  Screen().Choose("Course Up");
  Screen().Press(Key::Escape, 4);
  EXPECT_TRUE(Screen().Front<NavigationPage>());
  EXPECT_EQ(ReadSettings(setting::MapOrientation), MapOrientation::CourseUp);
  EXPECT_EQ(TheMapView().GetZoomLevel(), 5);
}

TEST_F(WaypointsAndRoutes, AFixWithoutAHeightIsMarkedInTheElevationModeFor2dOnly) {
  Begin();
  FixRecord flat = MakeFix(here_);
  flat.mode = FixMode::TwoD;
  DeliverFix(flat);
  Screen().Press(Key::Mark);
  Screen().ExpectTexts({"There is no"});
  AnswerQuestion(Screen(), Answer::No);

  Menu("Setup");
  Screen().Choose("Elev Mode");
  Screen().Choose("2D");
  Screen().ExpectTidy("setup-elevation-mode");
  Screen().Press({Key::Escape, Key::Mark});
  Screen().ExpectTexts({"This is a"});
}

}  // namespace
}  // namespace plotvista::test
