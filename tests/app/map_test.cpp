#include <gmock/gmock.h>

#include <algorithm>
#include <cstdio>
#include <fstream>

#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "mapview/relief/elevations.h"
#include "mapview/screens/elevation_profile_screen.h"
#include "mapview/screens/map_page.h"
#include "setup/setup_pages.h"
#include "tests/support/app/test_app.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/raster/test_geotiff.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

TEST(ApplicationMap, StartsAtTheMiddleZoomLevelAndRemembersTheUsers) {
  TestApp app;
  InstallBuiltMap(ContainerSlot::Base);
  app.Start();
  EXPECT_EQ(TheMapView().GetZoomLevel(), 9);
  app.StartAtPage(PageId::Map).Press(Key::ZoomOut, 6);
  app.StartAtPage(PageId::Map).ExpectTidy("map-world");
  EXPECT_EQ(TheMapView().GetZoomLevel(), 15);
}

TestScreen& StartInTheDemoTown(TestApp& app, LatLon position) {
  InstallBuiltMap(ContainerSlot::Base);
  InstallBuiltMap(ContainerSlot::Detail);
  app.WithStoredData([] {
    WriteSettings(setting::ZoomLevel, 4);
    WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
    WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
    WriteSettings(setting::MapOrientation, MapOrientation::NorthUp);
  });
  TestScreen& screen = app.StartAtPage(PageId::Map);
  DeliverFix(MakeFix(position, 430), MakeVelocity(2, 0.6F));
  screen.Refresh();
  return screen;
}

TEST(ApplicationMap, FollowsARouteThroughTheTownInEveryOrientation) {
  const LatLon town = Degrees(49.2, 9.9);
  const LatLon start = Offset(town, -300, -100);
  TestApp app;
  TestScreen& screen = StartInTheDemoTown(app, start);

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
    EXPECT_EQ(TheMapView().Viewport().ToScreen(unit), TheMapView().Viewport().GetViewPoint());
    screen.ExpectTidy(name);
  }
  screen.Tap(TheMapView().Viewport().ToScreen(Offset(town, -200, 100)).value());
  EXPECT_GT(std::ranges::count(TheMapView().Info().objects, "Mill Road", &MapObject::name), 0);
  screen.ExpectTidy("map-cursor");
}

constexpr float kGeoidHeight = 48;  ///< Of EGM96 in the demo town.

TEST(ApplicationMap, TheDemoTownLiesOnItsHill) {
  const LatLon summit = Offset(Degrees(49.2, 9.9), 350, 250);
  TestApp app;
  TestScreen& screen = StartInTheDemoTown(app, summit);
  EXPECT_EQ(SampleReliefElevation(summit), 440);
  for (const int level : {2, 3, 4, 5, 6, 7, 8}) {
    screen.Do([=] { TheMapView().SetZoomLevel(level); });
    EXPECT_TRUE(TheMapView().World().ReliefShadingActive()) << level;
    screen.ExpectTidy("relief-level-" + std::to_string(level));
  }
  WriteSettings(setting::MapOrientation, MapOrientation::TrackUp);
  WriteSettings(setting::MapDataFieldsShown, true);
  WriteSettings(setting::MapPaneMode, MapPaneMode::HorizontalProfile);
  screen.Do([] { TheMapView().SetZoomLevel(5); });
  DeliverFix(MakeFix(summit, 440 + kGeoidHeight));
  screen.Refresh();
  EXPECT_TRUE(screen.Shows("Max:42"));
  screen.ExpectTidy("relief-track-up");
}

TEST(ApplicationMap, TheDemonstrationWalksOnTheGround) {
  TestApp app;
  StartInTheDemoTown(app, Degrees(49.2, 9.9));
  std::ifstream walk(SourcePath("data/maps/demo_walk.txt"));
  int points = 0;
  for (std::string line; std::getline(walk, line);) {
    double latitude = 0, longitude = 0, height = 0;
    if (std::sscanf(line.c_str(), "%lf,%lf,%lf", &latitude, &longitude, &height) != 3) continue;
    EXPECT_NEAR(height, SampleReliefElevation(Degrees(latitude, longitude)).value() + kGeoidHeight, 1) << line;
    ++points;
  }
  EXPECT_GT(points, 5);
}

TEST(ApplicationMap, APlaceOfTheMapIsMarkedAboveTheEllipsoid) {
  TestApp app;
  TestScreen& screen = StartInTheDemoTown(app, Degrees(49.2, 9.9));
  screen.Tap(TheMapView().Viewport().GetViewPoint());
  screen.Press(Key::Enter);
  for (const char* text : {"High Street", "Mark", "Save"}) screen.TapText(text);
  const WaypointRecord marked = GetWaypoint(0).value();
  EXPECT_NEAR(marked.altitude, SampleReliefElevation(marked.position).value() + kGeoidHeight, 0.5);
}

TEST(ApplicationMap, TheDetailsOfARoadLeadToItsProfile) {
  TestApp app;
  TestScreen& screen = StartInTheDemoTown(app, Offset(Degrees(49.2, 9.9), 0, -150));
  screen.Tap(TheMapView().Viewport().GetViewPoint());
  screen.Press(Key::Enter);
  screen.Choose("High Street");
  screen.ExpectTidy("road-details");
  screen.TapText("Profile");
  ASSERT_TRUE(screen.Front<ElevationProfileScreen>());
  const ElevationProfile& profile = screen.Front<ElevationProfileScreen>()->Profile();
  EXPECT_EQ(profile.Title(), "High Street");
  EXPECT_TRUE(profile.IsComplete());
  EXPECT_GT(profile.Maximum() - profile.Minimum(), 10);
}

TEST(ApplicationMap, TheRoadAheadIsDescribedWhereItIsNotWhereTheUnitIs) {
  TestApp app;
  const LatLon unit = Offset(Degrees(49.2, 9.9), -50, -150);
  TestScreen& screen = StartInTheDemoTown(app, unit);
  DeliverFix(MakeFix(unit, 430), MakeVelocity(2, 0));
  screen.Refresh();
  screen.Press(Key::Enter);
  screen.Choose("High Street");
  screen.ExpectTexts({"50m", "000"});
  for (const char* text : {"Mark", "Save"}) screen.TapText(text);
  EXPECT_LT(ComputeDistanceBearing(GetWaypoint(0).value().position, Offset(unit, 50, 0)).length, 1);
}

TEST(ApplicationMap, ARasterMapIsShownAtOnceAndAfterTheNextStart) {
  const LatLon place = Degrees(49.2, 9.9);
  TestApp app;
  const TestGeoTiff photo{.mark = {200, 130}, .markAt = {9.9, 49.2}};
  photo.Write(app.PathOf("photo.tif"));
  WriteText(app.PathOf("notes.tif"), "no picture");
  const auto choose = [&](std::string_view file) {
    app.Screen().Do(OpenMapSelection);
    app.Screen().TapText(Text(TextId::RasterMap));
    app.Screen().Choose(file);
  };
  const auto showsRaster = [&] { return std::ranges::count(app.Screen().Picture().Pixels(), kRasterPaper) > 0; };

  TestScreen& screen = StartInTheDemoTown(app, Offset(place, 60, -80));
  choose("photo.tif");
  screen.Press(Key::Escape);
  EXPECT_TRUE(showsRaster());
  AddTestWaypoint("MARK", place);
  WriteSettings(setting::MapOrientation, MapOrientation::TrackUp);
  screen.Refresh();
  screen.ExpectTidy("raster-track-up");
  WriteSettings(setting::ShowWaypoints, false);
  screen.Refresh();
  EXPECT_EQ(screen.Picture().At(TheMapView().Viewport().ToScreen(place).value()), kRasterMark) << "under the waypoint";

  choose("notes.tif");
  EXPECT_TRUE(screen.Shows("Invalid notes.tif File it is no TIFF file"));
  screen.Press({Key::Enter, Key::Escape});
  EXPECT_EQ(ReadSettings(setting::RasterMapName), "photo.tif");

  app.StartAtPage(PageId::Map);
  EXPECT_TRUE(showsRaster());
  choose(Text(TextId::RasterMapOff));
  app.Screen().Press(Key::Escape);
  EXPECT_FALSE(showsRaster());
}

TEST(ApplicationMap, ALargeRasterIsAnnouncedBeforeItIsRead) {
  TestApp app;
  const TestGeoTiff photo{.width = 6000, .height = 600, .mark = {3000, 300}, .markAt = {9.9, 49.2}};
  photo.Write(app.PathOf("large.tif"));
  app.WithStoredData([] { WriteSettings(setting::RasterMapName, "large.tif"); });
  for (const bool dataFields : {true, false}) {
    std::vector<std::string> announced;
    app.beforeStart = [&](Application&) {
      TheMapPlugins().drawRasterOverlay = [&, draw = TheMapPlugins().drawRasterOverlay](MapPainter& painter,
                                                                                        const MapWorld& world) {
        draw(painter, world);
        const std::vector<DrawnText>& onScreen = TheDesktop().TheScreenDriver().Texts();
        announced.push_back(onScreen.empty() ? "" : onScreen.back().text);
      };
    };
    app.WithStoredData([=] { WriteSettings(setting::MapDataFieldsShown, dataFields); });
    TestScreen& screen = StartInTheDemoTown(app, Degrees(49.2, 9.9));
    EXPECT_EQ(std::ranges::count(announced, "Loading ... "), 1);
    EXPECT_FALSE(screen.Shows("Loading"));
    screen.Press({Key::ZoomIn, Key::ZoomOut});
    EXPECT_EQ(std::ranges::count(announced, "Loading ... "), 1) << "what has been read once is drawn at once";
    EXPECT_GT(announced.size(), 2U);
    app.Exit();
  }
}

}  // namespace
}  // namespace plotvista::test
