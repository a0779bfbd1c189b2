#include <gtest/gtest.h>

#include <algorithm>

#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "mapview/screens/map_page.h"
#include "tests/support/app/test_app.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

TEST(ApplicationMap, StartsAtTheMiddleZoomLevelAndRemembersTheUsers) {
  TestApp app;
  InstallBuiltMap(ContainerSlot::Base);
  app.Start();
  EXPECT_EQ(TheMapView().ZoomLevel(), 9);
  app.StartAtPage(PageId::Map).Press(Key::ZoomOut, 6);
  app.StartAtPage(PageId::Map).ExpectTidy("map-world");
  EXPECT_EQ(TheMapView().ZoomLevel(), 15);
}

TEST(ApplicationMap, FollowsARouteThroughMonacoInEveryOrientation) {
  REQUIRE_FIELD_DATA();
  TestApp app;
  InstallBuiltMap(ContainerSlot::Base);
  WriteContainer("detail00.imi", MonacoMap());
  app.WithStoredData([] { WriteSettings(setting::ZoomLevel, 4); });
  TestScreen& screen = app.StartAtPage(PageId::Map);

  const LatLon start = Degrees(43.7352, 7.4185);
  const LatLon corner = Offset(start, 260, 180);
  AddTestRoute(0, {AddTestWaypoint("START", start), AddTestWaypoint("CORNER", corner),
                   AddTestWaypoint("FINISH", Offset(corner, 40, 170))});
  StartRouteNavigation(0);
  LatLon unit = start;
  for (int course = 0; course <= 70; course += 10) {
    DeliverFix(unit = ProjectPosition(unit, 22, ToRadians(course)), 8, static_cast<float>(ToRadians(course)));
    AppendTrackPoint(MakeFix(unit));
    screen.Refresh();
  }

  for (const auto& [orientation, name] : {std::pair{MapOrientation::NorthUp, "map-north-up"},
                                          {MapOrientation::TrackUp, "map-track-up"},
                                          {MapOrientation::CourseUp, "map-course-up"}}) {
    WriteSettings(setting::MapOrientation, orientation);
    screen.Refresh();
    EXPECT_EQ(TheMapView().Viewport().ToScreen(unit), TheMapView().Viewport().ViewPoint());
    screen.ExpectTidy(name);
  }
  screen.Tap(TheMapView().Viewport().ToScreen(Degrees(43.7369133, 7.4214061)).value());
  EXPECT_GT(std::ranges::count(TheMapView().Info().objects, "Rue Grimaldi", &MapObject::name), 0);
  screen.ExpectTidy("map-cursor");
}

}  // namespace
}  // namespace plotvista::test
