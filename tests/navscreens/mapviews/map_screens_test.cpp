#include <gmock/gmock.h>

#include "core/editing/route_editing.h"
#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "mapview/gfx/draw_styles.h"
#include "mapview/screens/elevation_profile_screen.h"
#include "mapview/screens/map_page.h"
#include "mapview/screens/map_pick_list.h"
#include "navscreens/mapviews/map_object_view.h"
#include "navscreens/mapviews/path_check_screen.h"
#include "navscreens/mapviews/path_route.h"
#include "navscreens/waypoints/waypoint_screen.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;
using testing::FloatNear;

/// 250 m high, and only north of the crossroads.
class Plateau final : public MapRelief {
 public:
  void PrepareForZoom(const ViewTransform&, int) override {}
  void Draw(MapPainter&, const ViewTransform&, Rect, StreetNamePlacer&) override {}
  bool IsShown() const override { return true; }
  std::optional<float> ElevationAt(MapPoint world) override { return SampleReliefElevation(world); }
  std::optional<int> SampleReliefElevation(MapPoint world) override {
    return ToPosition(world).latitude > kCrossroads.latitude ? std::optional(250) : std::nullopt;
  }
};

class MapScreens : public WaypointTest {
 protected:
  void AddRelief() { view->World().SetRelief(std::make_unique<Plateau>()); }
  void MoveAndMark(Key direction) {
    screen.Press(direction, 20);
    screen.Press(Key::Survey);
  }
};

TEST_F(MapScreens, EveryWayOutOfAnObjectViewRestoresTheMap) {
  view->SetZoomLevel(9);
  for (const Key key : {Key::Escape, Key::NextPage, Key::Survey}) {
    screen.Do([] { MapObjectView::Open("Old Granary Hall", kMuseum); });
    EXPECT_EQ(ScaleLevels::GetZoomLevelScale(view->GetZoomLevel()), 500);
    EXPECT_LT(MetresBetween(view->GetActiveViewPosition(), kMuseum), 0.01);
    screen.ExpectTexts({"090°T", "73m"});
    screen.Press({Key::Left, Key::ZoomIn, key});
    EXPECT_TRUE(screen.Front<RecordingPage>());
    EXPECT_FALSE(view->CursorActive());
    EXPECT_EQ(ReadSettings(setting::ZoomLevel), 9);
  }
}

TEST_F(MapScreens, AnObjectIsShownAtAZoomThatDrawsIt) {
  view->EnterCursorView(kMuseum);
  const MapObject object = view->Info().objects.at(0);
  view->SetZoomLevel(ScaleLevels::kLastLevel);
  screen.Do([&] { MapObjectView::Open(object.name, kMuseum, object.layer); });
  EXPECT_LE(ScaleLevels::GetZoomLevelScale(view->GetZoomLevel()), 3000);
  screen.Press(Key::Enter);
  ASSERT_TRUE(screen.Front<MapPickList>());
  EXPECT_THAT(screen.ListRows(), testing::Contains(object.name));
  screen.Press({Key::Escape, Key::Mark, Key::Enter});
  EXPECT_LT(MetresBetween(GetWaypoint(0)->position, kMuseum), 0.01);
}

TEST_F(MapScreens, EnterInAnObjectViewLeadsToTheFeatureBeingLogged) {
  int opened = 0;
  shell.RegisterCommand(CommandId::CurrentFeature, [&] { ++opened; });
  screen.Do([] { MapObjectView::Open("Old Granary Hall", kMuseum); });
  ASSERT_TRUE(view->Info().HasHighlights());
  screen.Press(Key::Enter);
  EXPECT_EQ(opened, 1);
  EXPECT_FALSE(screen.Front<MapPickList>());
}

TEST_F(MapScreens, ViewingARouteShowsAllOfItNorthUpAndLeavesTheBacktrackAlone) {
  constexpr int kMuseumSymbol = 24;
  AddTestRoute(0, {AddAt("A", -100, -200), AddAt("B", 150, -200),
                   *AddWaypoint({.name = "C", .symbol = kMuseumSymbol, .position = Offset(kCrossroads, 150, 90)})});
  for (const double east : {-200, -100, 0}) AppendTrackPoint(MakeFix(Offset(kCrossroads, 0, east)));
  ASSERT_TRUE(StartTrackBack() && SetTrackBackPoint(1));
  WriteSettings(setting::MapOrientation, MapOrientation::TrackUp);
  DeliverFix(kCrossroads, 5, ToRadians(90));
  view->Update();
  const auto leg = GetTrackBackPoint();

  screen.Do([] { MapObjectView::ForRoute(0); });
  screen.ExpectTexts({"0.54km"});
  for (const int slot : {0, 1, 2})
    EXPECT_TRUE(view->Viewport().Window().Contains(PixelOf(GetWaypoint(slot)->position)));
  EXPECT_NEAR(PixelOf(GetWaypoint(0)->position).x, PixelOf(GetWaypoint(1)->position).x, 1);
  const Point onFirstLeg = PixelOf(Offset(kCrossroads, -50, -200));
  EXPECT_TRUE(ShowsColourNear(LinePen(line_style::ActiveLeg, colour::Black)->inner, onFirstLeg));
  EXPECT_TRUE(ShowsSymbol(*BuiltInSymbol(kMuseumSymbol), PixelOf(Offset(kCrossroads, 150, 90))));
  screen.ExpectTidy("route-on-map");
  screen.Press(Key::Survey);
  EXPECT_EQ(ReadSettings(setting::MapOrientation), MapOrientation::TrackUp);
  EXPECT_EQ(GetTrackBackPoint(), leg);
  EXPECT_EQ(GetActiveRoute(), std::nullopt);
}

TEST_F(MapScreens, APathTakesEachPlaceOnceAndAtMost31) {
  screen.Open<PathCheckScreen>();
  screen.Press({Key::Survey, Key::Mark, Key::Menu});
  EXPECT_THAT(screen.ListRows(), ElementsAre("Clear"));
  screen.Press({Key::Enter, Key::Menu});
  ASSERT_TRUE(screen.Front<PathCheckScreen>());
  for (int point = 0; point < kMaxRoutePoints + 1; ++point) screen.Press({Key::Right, Key::Survey});
  screen.Press(Key::Enter);  // No profile without terrain.
  ChooseFromMenu(screen, "Save to Rte");
  screen.ExpectTexts({"to Route 01"});
  screen.Refresh(4);
  EXPECT_TRUE(screen.Front<RecordingPage>());
  EXPECT_EQ(CountUserWaypoints(), kMaxRoutePoints);
  EXPECT_THAT(RouteNames(0), testing::EndsWith("P01T30 P01T31"));
}

TEST_F(MapScreens, APathGetsTheTerrainsHeightsAndIsSavedWholeOrNotAtAll) {
  AddRelief();
  const LatLon path[] = {Offset(kCrossroads, -50, 0), Offset(kCrossroads, 50, 0), Offset(kCrossroads, -50, 50)};
  for (int route = 0; route < kRouteCount; ++route) EXPECT_EQ(SavePathAsRoute(path, 99.7F), route);
  EXPECT_EQ(RouteNames(1), "P02T01 P02T02 P02T03");
  EXPECT_THAT((std::array{GetWaypoint(0)->altitude, GetWaypoint(1)->altitude, GetWaypoint(2)->altitude}),
              ElementsAre(100, FloatNear(298, 0.5), FloatNear(298, 0.5)))
      << "EGM96 has the sea 48 m above the ellipsoid";

  screen.Open<PathCheckScreen>();
  MoveAndMark(Key::Up);
  MoveAndMark(Key::Left);
  ChooseFromMenu(screen, "Save to Rte");
  screen.ExpectTexts({"Could Not"});
  EXPECT_EQ(CountUserWaypoints(), 3 * kRouteCount);
}

TEST_F(MapScreens, TheRoadUnderTheMapPagesCursorCanBeProfiled) {
  AddRelief();
  screen.Open<MapPage>();
  screen.Do([this] { view->EnterCursorView(Offset(kCrossroads, 400, 0)); });
  Run(CommandId::VerticalProfile);
  screen.Choose("Highlighted road");
  EXPECT_TRUE(screen.Front<ElevationProfileScreen>());
  screen.ExpectTexts({"Mill Lane"});
}

TEST_F(MapScreens, TheProfileMenuOffersWhatThereIsToShow) {
  ClearTrackLog();
  for (const int pointsOfAStop : {0, 1, 2}) {
    EXPECT_EQ(GetTrackExtent().count, pointsOfAStop);
    Run(CommandId::VerticalProfile);
    EXPECT_THAT(screen.ListRows(), ElementsAre("Track History", "Path Check"));
    screen.Press(Key::Enter);
    screen.ExpectTexts({"is not"});
    screen.Press(Key::Enter);
    Advance(std::chrono::hours(3));
    DeliverFix(kCrossroads);
  }

  AddRelief();
  Run(CommandId::VerticalProfile);
  screen.Choose("Route");
  screen.ExpectTexts({"defined."});
  screen.Press(Key::Enter);

  AddTestRoute(1, {AddAt("A", 100, 0), AddAt("B", 900, 0)});
  Run(CommandId::VerticalProfile);
  screen.Choose("Route");
  screen.Choose("1 Empty");
  screen.Choose("2 A .. B");
  EXPECT_TRUE(screen.Front<ElevationProfileScreen>());
  screen.Press(Key::Escape, 2);

  Run(CommandId::VerticalProfile);
  screen.Choose("Path Check");
  MoveAndMark(Key::Up);
  MoveAndMark(Key::Left);
  screen.ExpectTexts({"ENTER to End"});
  screen.Press(Key::Enter);
  EXPECT_TRUE(screen.Front<ElevationProfileScreen>());
}

}  // namespace
}  // namespace plotvista::test
