#include <gmock/gmock.h>

#include "core/store/settings.h"
#include "mapview/world/feature_geometry.h"
#include "mapview/world/layer_styles.h"
#include "tests/mapview/typed_maps.h"

namespace plotvista::test {
namespace {

using MapWorldTest = TypedMapTest;
using enum GeometryKind;

double PixelsBetween(plotvista::Point a, plotvista::Point b) { return std::hypot(a.x - b.x, a.y - b.y); }

const LayerRecord& LayerNamed(const MapWorld& world, std::string_view name) {
  return *std::ranges::find(world.Set().layers, name, &LayerRecord::name);
}

TEST_F(MapWorldTest, ABadBaseMapLeavesNoWorldAndABadDetailMapIsLeftOut) {
  Members degenerate = SmallestBaseMap();
  std::string profile(degenerate[2].content.begin(), degenerate[2].content.end());
  degenerate[2] = TextMember("lay_info.ini", profile.replace(profile.find("383 383"), 7, "0 0"));
  MountContainer(degenerate);
  EXPECT_THAT(CreateMapWorld().Error().message, testing::HasSubstr("TRANSFORM"));
  EXPECT_FALSE(MapWorld::Exists());

  MountContainer(SmallestBaseMap());
  MountContainer({TextMember("add_maps.cfg", "1 missing.ini")}, ContainerSlot::Detail);
  EXPECT_EQ(Load().Set().maps.size(), 1u);
  EXPECT_EQ(MapContainers::Instance().Get(ContainerSlot::Detail), nullptr);
}

TEST_F(MapWorldTest, ZoomsThroughEveryLevelAboutTheAnchorAndKeepsTheGroundSquare) {
  MountContainer(SmallestBaseMap());
  for (const double latitude : {0.0, 45.0, 60.0, -34.0}) {
    for (const double rotation : {0.0, 30.0, 45.0}) {
      SCOPED_TRACE(Format("latitude %g, turned %g", latitude, rotation));
      MapWorld& world = Load();
      const LatLon anchor = Degrees(latitude, 20);
      Show(anchor, ScaleLevels::kLastLevel);
      world.RotateViewAbout(rotation);
      world.ZoomOneLevel(Zoom::Out, anchor);
      for (int level = ScaleLevels::kLastLevel; level >= 1; --level) {
        ASSERT_EQ(world.GetZoomLevel(), level);
        EXPECT_NEAR(world.View().GetMapScale() / ScaleLevels::GetZoomLevelScale(level), 1, 0.02);
        EXPECT_LE(PixelsBetween(world.GeographicToScreen(anchor), kMapImageCentre), 1.5);
        world.ZoomOneLevel(Zoom::In, anchor);
      }
      EXPECT_EQ(world.GetZoomLevel(), 1);
      EXPECT_NEAR(ToDegrees(world.View().Rotation()), rotation, 0.01);
      const double north = PixelsBetween(world.GeographicToScreen(Offset(anchor, 500, 0)), kMapImageCentre);
      const double east = PixelsBetween(world.GeographicToScreen(Offset(anchor, 0, 500)), kMapImageCentre);
      EXPECT_NEAR(east / north, 1, 0.005);
    }
  }
}

TEST_F(MapWorldTest, ShowsBoxesWithinTheScaleRangeAndZoomsBackFromBeyondTheLastLevel) {
  MountContainer(SmallestBaseMap());
  MapWorld& world = Load();
  const MapRect box = {{10, -50}, {10.2, -49.9}};
  Show(ToPosition(box.min), 6);
  world.ShowWorldBoxAround(box);
  const Rect shown = world.View().WorldBoxToScreenRect(box);
  EXPECT_TRUE(kMapImageRect.Contains(shown));
  EXPECT_GT(shown.Width(), 383 / 1.1 / 1.1 - 1);

  EXPECT_FALSE(world.ShowWorldRect({{3, 4}, {3, 4}}));
  ASSERT_TRUE(world.ShowWorldRect({{3, 4}, {3, 4.00001}}));
  EXPECT_NEAR(world.View().GetMapScale(), ScaleLevels::kSmallestScale, 1e-6);
  ASSERT_TRUE(world.ShowWorldRect({{-9000, -1}, {9000, 1}}));
  EXPECT_NEAR(world.View().GetMapScale(), ScaleLevels::kLargestScale, 1);
  world.UpdateLayerVisibility();
  world.ZoomOneLevel(Zoom::In, {});
  EXPECT_EQ(world.GetZoomLevel(), ScaleLevels::kLastLevel - 1);
}

TEST_F(MapWorldTest, PositionsAcrossTheDateLineLieBesideTheCentre) {
  MountContainer(SmallestBaseMap());
  MapWorld& world = Load();
  for (const double side : {1, -1}) {
    Show(Degrees(0, side * 170), 17);
    EXPECT_LE(PixelsBetween(world.GetViewCentrePixel(), kMapImageCentre), 1.5);
    const plotvista::Point pixel = world.GeographicToScreen(Degrees(0, side * -175));
    EXPECT_NEAR(pixel.x, 191.5 + side * 72, 2);
    EXPECT_NEAR(ToDegrees(world.ScreenToGeographic(pixel).longitude), side * -175, 0.2);
  }
}

TEST_F(MapWorldTest, LayersFollowTheLevelAndTheDetailSetting) {
  MountBuiltMap(ContainerSlot::Base);
  MountBuiltMap(ContainerSlot::Detail);
  MapWorld& world = Load();
  for (int detail = 0; detail < 5; ++detail) {
    WriteSettings(setting::MapDetail, detail);
    for (int level = 1; level <= 11; ++level) {
      SCOPED_TRACE(Format("detail %d, level %d", detail, level));
      Show(kDemoTownCentre, level);
      world.UpdateMapGroupVisibility(world.View().ScreenRectToWorldBox(kMapImageRect));
      EXPECT_EQ(world.BaseMapOnly(), level > 10 - detail);
      EXPECT_EQ(world.GetLayerLevelLimits()[detail], 10 - detail);
      // The thin streets take over from the cased ones without a gap.
      EXPECT_EQ(LayerNamed(world, "Minor_Streets").visible + LayerNamed(world, "Street_Grid").visible,
                level <= 8 - detail);
      const LayerRecord& roads = LayerNamed(world, "Main_Roads");
      EXPECT_EQ(roads.visible && roads.lineLabelsShown, level <= 7 - detail);
    }
  }
}

TEST_F(MapWorldTest, OnlyARoutableDetailMapHasPositionsInsideIt) {
  MountBuiltMap(ContainerSlot::Base);
  MountBuiltMap(ContainerSlot::Detail);
  MapWorld& world = Load();
  for (const MapType type : {MapType::StreetRoute, world.Set().maps[0].type}) {
    world.Set().maps[1].type = type;
    EXPECT_EQ(world.PositionInsideMapBounds(kDemoTownCentre), type == MapType::StreetRoute);
    EXPECT_FALSE(world.PositionInsideMapBounds(Offset(kDemoTownCentre, 0, 20'000)));
    EXPECT_FALSE(world.PositionInsideMapBounds({-kDemoTownCentre.latitude, kDemoTownCentre.longitude}));
  }
}

TEST_F(MapWorldTest, ReadyPlacedTextsShowOnlyInWideViews) {
  Layer("Texts", Box, "BLACK SMALL9");
  MapWorld& world = LoadLayers();
  for (const auto& [detail, level, visible] :
       {std::tuple(0, 11, false), {0, 12, true}, {2, 10, false}, {2, 11, true}}) {
    WriteSettings(setting::MapDetail, detail);
    Show({}, level);
    EXPECT_EQ(world.Set().layers[0].visible, visible) << level;
  }
}

TEST_F(MapWorldTest, AGreyMapGetsColoursForWaterParksAndRoads) {
  const struct {
    const char* name;
    GeometryKind kind;
    const char* style;
    DrawStyle land;
    int marineColour;
  } cases[] = {
      {"Great_LAKES", Area, "SOLID_FILL", {2, 4}, 10}, {"Rivers", Line, "SINGLE_LINE", {16, 4}, 10},
      {"Creeks", Line, "STREAM_LINE", {15, 4}, 10},    {"D01_Parkland", Area, "DOT_FILL", {127, 5}, 5},
      {"D02_Parkway", Line, "DOT_LINE", {28, 1}, 1},   {"Highways", Line, "SINGLE_LINE", {4, 3}, 3},
      {"Coast_Street", Line, "DOT_LINE", {28, 3}, 3},  {"Pa", Area, "SOLID_FILL", {2, 1}, 1},
  };
  for (const auto& row : cases) Layer(row.name, row.kind, std::string("LIGHT_GRAY ") + row.style);
  MapWorld& world = LoadLayers();
  for (const auto& row : cases) EXPECT_EQ(LayerNamed(world, row.name).current, row.land) << row.name;
  EXPECT_TRUE(IsMinorRoadLayer(world.Set(), LayerNamed(world, "Coast_Street")));
  EXPECT_FALSE(IsMinorRoadLayer(world.Set(), LayerNamed(world, "Highways")));

  SwitchLayerStyleVariant(world.Set(), MapUsage::Marine);
  for (const auto& row : cases) EXPECT_EQ(LayerNamed(world, row.name).current.colour, row.marineColour) << row.name;

  Layer("Lakes", Area, "RED SOLID_FILL");
  Layer("Tracks", Line, "RED US_RAIL_ROAD");
  EXPECT_EQ(LoadLayers().Set().layers[0].current.colour, 7) << "a map with colours of its own keeps them";
  EXPECT_TRUE(IsRailwayLayer(MapWorld::Instance().Set().layers[1]));
  EXPECT_FALSE(IsRailwayLayer(MapWorld::Instance().Set().layers[0]));
}

TEST_F(MapWorldTest, ANameLeadsToAPointOfItsFeature) {
  MountBuiltMap(ContainerSlot::Base);
  MountBuiltMap(ContainerSlot::Detail);
  MapSet& set = Load().Set();
  const SearchGroup& streets = *std::ranges::find(set.searchGroups, "Streets", &SearchGroup::name);
  SearchTable& table = *set.search.TableForGroup(streets);
  const std::uint32_t number = table.FindFirstFrom("Vine Terrace");
  NameRecord record = *table.ReadRecord(number);

  const auto expectAt = [](MapPoint point, double north, double east) {
    const MapPoint expected = ToMapPoint(Offset(kDemoTownCentre, north, east));
    EXPECT_NEAR(point.x, expected.x, 3e-5);
    EXPECT_NEAR(point.y, expected.y, 3e-5);
  };
  const std::optional<FeaturePlace> place = GetFeatureBox(set, streets, record);
  ASSERT_TRUE(place);
  expectAt(place->position, 100, 200);
  expectAt(*GetPointAlongLine(set, place->address, 0.25), 100, 100);
  expectAt(*GetPointAlongLine(set, place->address, 2), 100, 0);

  record.cell = number | 1u << 31;
  EXPECT_EQ(FindFeatureRecord(set, streets, record), place->address);
  record.slot = 0;
  EXPECT_FALSE(GetFeatureBox(set, streets, record));
}

TEST(PointAlongPolyline, MeasuresOnTheGround) {
  // At 60 degrees the first leg is half as long as the last.
  const std::vector<MapPoint> points = {{0, -60}, {0.1, -60}, {0.1, -60}, {0.1, -60.1}};
  EXPECT_NEAR(PointAlongPolyline(points, 1.0 / 6).x, 0.05, 1e-6);
  EXPECT_NEAR(PointAlongPolyline(points, 2.0 / 3).y, -60.05, 1e-6);
  EXPECT_EQ(PointAlongPolyline(std::span(points).subspan(1, 2), 0.5), points[1]);
}

}  // namespace
}  // namespace plotvista::test
