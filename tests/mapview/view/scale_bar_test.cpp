#include "mapview/view/scale_bar.h"

#include "core/geodesy/ellipsoid.h"
#include "core/store/settings.h"
#include "mapview/screens/map_page.h"
#include "tests/support/map_view/test_map_view.h"

namespace plotvista::test {
namespace {

using Zooming = MapScreenTest;

TEST_F(Zooming, OnePressIsOneLevelAndTheEndsHold) {
  OpenMap(3);
  screen.Open<MapPage>();
  screen.Press(Key::ZoomOut);
  screen.Refresh(3);
  EXPECT_EQ(view->GetZoomLevel(), 4);
  for (const auto& [key, level] : {std::pair{Key::ZoomOut, ScaleLevels::kLastLevel}, {Key::ZoomIn, 1}}) {
    screen.Press(key, 20);
    EXPECT_EQ(ReadSettings(setting::ZoomLevel), level);
    EXPECT_NEAR(view->World().View().GetMapScale() / ScaleLevels::GetZoomLevelScale(level), 1, 0.02);
    EXPECT_TRUE(ShowsSymbol(PositionMarker(0), {120, 132}));
  }
}

TEST_F(Zooming, BarIsTrueInBothDirectionsAndTheLevelStaysWhereverTheUnitGoes) {
  OpenMap(6, Degrees(0, 10));
  screen.Open<MapPage>();
  for (const double latitude : {0, 45, 60, -34, 75, 0}) {
    SCOPED_TRACE(latitude);
    const LatLon position = Degrees(latitude, 10);
    DeliverFix(position);
    screen.Refresh();
    const Ecef from = GeodeticToEcef({position});
    for (const Point end : {Point{120 + kScaleBarWidth, 132}, Point{120, 132 - kScaleBarWidth}}) {
      const Ecef to = GeodeticToEcef({view->Viewport().PositionAt(end)});
      EXPECT_NEAR(std::hypot(to.x - from.x, to.y - from.y, to.z - from.z) / ScaleBarLength(view->World()), 1, 0.025);
    }
    EXPECT_EQ(view->GetZoomLevel(), 6);
  }
}

TEST(ScaleBarLabel, RoundsInTheUsersUnit) {
  using enum DistanceUnit;
  const std::tuple<float, DistanceUnit, std::string_view> cases[] = {
      {900, KilometresMetres, " 900m "},
      {1200, KilometresMetres, "1.20km"},
      {10.1F, KilometresMetres, "10.0m "},
      {33.5F, MilesFeet, " 100ft"},
      {290, MilesFeet, "0.18mi"},
      {289, MilesYards, " 300Yd"},
      {1.3e6F, NauticalMilesYards, " 700nm"},
      {1.34e6F, KilometresMetres, "1300km"},
      {2e7F, KilometresMetres, "10000km"},
  };
  for (const auto& [metres, unit, label] : cases) EXPECT_EQ(FormatScaleValue(metres, unit), label);
}

}  // namespace
}  // namespace plotvista::test
