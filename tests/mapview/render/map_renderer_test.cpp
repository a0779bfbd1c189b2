#include <gmock/gmock.h>

#include <cstdlib>

#include "core/store/settings.h"
#include "mapstore/config/poi_category_list.h"
#include "mapstore/icons/icon_sets.h"
#include "mapview/art/map_art.h"
#include "mapview/gfx/draw_styles.h"
#include "mapview/render/map_image.h"
#include "mapview/render/text_placement.h"
#include "platform/display/png.h"
#include "tests/mapview/typed_maps.h"
#include "tests/support/map_view/test_map_view.h"
#include "tests/support/test_paths.h"
#include "tools/mkmap/encode/icon_set_encoder.h"

namespace plotvista::test {
namespace {

constexpr LatLon kHere = kDemoTownCentre;
const std::vector<Colour> kMainRoad = {colour::Black, colour::Red, colour::Black};

class MapRendererTest : public TypedMapTest {
 protected:
  void Draw(LatLon centre, int level) {
    Show(centre, level);
    MapImage image(MapWorld::Instance());
    image.RebuildMapImage();
    picture = image.Canvas().Image();
  }

  void LoadTown() {
    MountBuiltMap(ContainerSlot::Base);
    MountBuiltMap(ContainerSlot::Detail);
    Load();
  }

  static Point PixelAt(double north, double east) {
    return MapWorld::Instance().GeographicToScreen(Offset(kHere, north, east));
  }
  Colour At(double north, double east) const { return picture.At(PixelAt(north, east)); }
  /// What lies on the ground in a short column of pixels.
  std::vector<Colour> Across(double north, double east, Colour ground) const {
    std::vector<Colour> column;
    for (int y = -4; y <= 4; ++y) column.push_back(picture.At(PixelAt(north, east) + Point{0, y}));
    std::erase(column, ground);
    return column;
  }
  std::ptrdiff_t Count(Colour colour) const { return std::ranges::count(picture.Pixels(), colour); }

  /// The places at which all that `draw` paints around a point is found in the picture.
  std::vector<Point> Find(const std::function<void(MapPainter&, Point)>& draw) const {
    constexpr Colour kUnpainted = colour::PaleGreen;
    MapCanvas sample;
    sample.FillDrawTarget(kUnpainted);
    MapPainter painter = sample.Paint();
    draw(painter, kMapImageCentre);
    std::vector<std::pair<Point, Colour>> painted;
    ForEachPixel([&](Point pixel) {
      const Colour colour = sample.Image().At(pixel);
      if (colour != kUnpainted) painted.emplace_back(pixel - kMapImageCentre, colour);
    });
    std::ranges::partition(painted, [](const auto& dot) { return dot.second != colour::White; });
    std::vector<Point> places;
    ForEachPixel([&](Point place) {
      for (const auto& [offset, colour] : painted) {
        if (!kMapImageRect.Contains(place + offset) || picture.At(place + offset) != colour) return;
      }
      places.push_back(place);
    });
    return places;
  }
  std::vector<Point> FindLabel(std::string_view text, const LabelStyle& style = kLabelStyle) const {
    return Find([&](MapPainter& painter, Point at) { DrawSymbolAndText(painter, style, at, text); });
  }
  std::vector<Point> FindSymbol(std::string_view name) const {
    return Find([&](MapPainter& painter, Point at) { painter.DrawSymbolBitmap(*BuiltInSymbol(name), at); });
  }

  static void ForEachPixel(const auto& visit, int step = 1) {
    for (int y = 0; y <= kMapImageRect.bottom; y += step) {
      for (int x = 0; x <= kMapImageRect.right; x += step) visit(Point{x, y});
    }
  }

  void DrawEveryLevel(const std::string& name, LatLon centre, int from, int to) {
    for (int level = from; level <= to; ++level) {
      Draw(centre, level);
      EXPECT_GT(std::ssize(picture.Pixels()) - Count(colour::White), 500) << name << " at level " << level;
      if (const char* const folder = std::getenv("PLOTVISTA_SHOTS")) {
        EXPECT_TRUE(SavePng(picture, Format("%s/map-%s-%02d.png", folder, name.c_str(), level)));
      }
    }
  }

  Surface picture = MapCanvas().Image();
};

TEST_F(MapRendererTest, FillsAnAreaWithAHoleWhereItLiesAtAnyLatitudeScaleAndRotation) {
  // A diamond that reaches out of the view, around a square hole. Sizes are in pixels, roughly.
  constexpr double kDiamond = 230, kHole = 50, kTolerance = 3;
  const struct {
    double latitude, rotation;
    int level;
  } cases[] = {{0, 0, 4}, {45, 30, 5}, {60, 45, 7}, {-34, 200, 6}};
  for (const auto& [latitude, rotation, level] : cases) {
    const LatLon centre = Degrees(latitude, -70);
    const double metres = 0.01155 * ScaleLevels::GetZoomLevelScale(level), d = kDiamond * metres, h = kHole * metres;
    Layer("Shape", GeometryKind::Area, "RED SOLID_FILL",
          {{.parts = {Path(centre, {{d, 0}, {0, d}, {-d, 0}, {0, -d}}),
                      Path(centre, {{h, h}, {-h, h}, {-h, -h}, {h, -h}})}}});
    MapWorld& world = LoadLayers();
    world.SetViewCentre(centre);
    world.RotateViewAbout(rotation);
    Draw(centre, level);

    const LatLon unit = Offset(centre, metres, metres);
    int wrong = 0;
    ForEachPixel(
        [&](Point pixel) {
          const LatLon at = world.ScreenToGeographic(pixel);
          const double north = std::abs((at.latitude - centre.latitude) / (unit.latitude - centre.latitude));
          const double east = std::abs((at.longitude - centre.longitude) / (unit.longitude - centre.longitude));
          const double depth = std::min((kDiamond - north - east) / std::sqrt(2), std::max(north, east) - kHole);
          wrong += std::abs(depth) > kTolerance && (picture.At(pixel) == colour::Red) != (depth > 0);
        },
        3);
    EXPECT_EQ(wrong, 0) << "at latitude " << latitude;
  }
}

TEST_F(MapRendererTest, AContinentSeenFromCloseByFillsTheViewUnlessItHasTooManyVertices) {
  for (const auto& [vertices, filled] : {std::pair(4999, true), {5000, false}}) {
    std::vector<std::pair<double, double>> circle;
    for (int i = 0; i < vertices; ++i) {
      circle.emplace_back(3e6 * std::cos(kTwoPi * i / vertices), 3e6 * std::sin(kTwoPi * i / vertices));
    }
    Layer("Land", GeometryKind::Area, "RED SOLID_FILL", {{.parts = {Path(kHere, circle)}}});
    LoadLayers();
    Draw(kHere, 1);
    EXPECT_EQ(Count(colour::Red), filled ? std::ssize(picture.Pixels()) : 0);
  }
}

TEST_F(MapRendererTest, StylesComeFromTheLayerOrTheFeatureAndCutEdgesAreNotOutlined) {
  const auto line = [](double north, std::uint8_t subtype, std::optional<FeatureAttributes> levels = {}) {
    return mkmap::MapFeature{
        .parts = {Path(kHere, {{north, -100}, {north, 100}})}, .subtype = subtype, .attributes = levels};
  };
  auto square = Path(kHere, {{-100, -100}, {-100, 100}, {-200, 100}, {-200, -100}});
  square[0].edgeVisible = false;
  Layer("Lines", GeometryKind::Line, "RED MCOMBO_LINE",
        {line(0, 1), line(50, 2), line(100, 1, FeatureAttributes{1, 3})});
  Layer("Plots", GeometryKind::Area, "BLUE MSOLID_OUTLINE", {{.parts = {square}}});
  Layer("Wide", GeometryKind::Line, "MAGENTA THICK_LINE", {line(150, 0)}, "5 17");
  LoadLayers("[COLORS4BITS]\nATTR2LINE=1 1 GREEN US_RAIL_ROAD");
  Draw(kHere, 4);
  const auto onEdge = [&](std::size_t a, std::size_t b) {
    const MapPoint middle = (kSpec.Frame().ToMap(square[a].point) + kSpec.Frame().ToMap(square[b].point)) * 0.5;
    return picture.At(MapWorld::Instance().View().WorldToScreen(middle));
  };
  EXPECT_EQ(At(0, 0), colour::Green);
  EXPECT_GT(Count(colour::Black), 70) << "a class without a style is a plain black line";
  EXPECT_EQ(At(100, 0), colour::White) << "outside its own levels";
  EXPECT_EQ(Count(colour::Magenta), 0);
  EXPECT_EQ(onEdge(0, 1), colour::White);
  for (const std::size_t edge : {1, 2, 3}) EXPECT_EQ(onEdge(edge, (edge + 1) % 4), colour::Blue);

  Draw(kHere, 3);
  EXPECT_EQ(At(100, 0), colour::Green);
}

TEST_F(MapRendererTest, StreetsAreCasedAndNamedAndNumberedRoadsHaveShields) {
  LoadTown();
  Draw(kHere, 3);
  EXPECT_EQ(Across(0, -150, colour::White), kMainRoad);
  for (const auto& [name, north] : {std::pair("High Street", 0), {"Vine Terrace", 100}, {"Smithy Close", -100}}) {
    const std::vector<Point> places = FindLabel(name);
    ASSERT_EQ(places.size(), 1u) << name;
    EXPECT_NEAR(places[0].y, PixelAt(north, 0).y, 2) << name;
  }
  EXPECT_EQ(FindLabel("B12", ShieldStyle(Shield::ByLength, 3)).size(), 1u);
  EXPECT_EQ(FindLabel("Hillbrook").size(), 1u);

  Draw(Offset(kHere, 0, -500), 1);
  EXPECT_EQ(FindLabel("High Street").size(), 1u) << "far from the street's middle";
  Draw(kHere, 6);
  EXPECT_EQ(FindLabel("Beacon Wood").size(), 1u);
}

TEST_F(MapRendererTest, ReadyPlacedTextsStandInTheirBoxesAndNumberedRoadsGetShields) {
  constexpr std::uint16_t kCentred = 0x10;
  const auto text = [](double north, std::uint8_t owner, std::size_t name) {
    return mkmap::MapFeature{.parts = {Path(kHere, {{north + 5e3, -3e4}, {north - 5e3, 3e4}})},
                             .id = mkmap::FeatureIdOfName(0, name),
                             .subtype = owner,
                             .placement = kCentred};
  };
  AddNames({{{"Highlands"}, {"I-95"}}});
  Layer("Regions", GeometryKind::Area, "RED SOLID_FILL");
  Layer("Roads", GeometryKind::Line, "RED SINGLE_LINE");
  Layer("Texts", GeometryKind::Box, "BLACK SMALL9",
        {text(0, 0, 0), text(2e4, 1, 1), text(-2e4, 0, 1), text(4e4, 9, 0)});
  LoadLayers("DB_NAME=NAMES");
  Draw(kHere, 12);
  for (const auto& [name, style, north] : {std::tuple("Highlands", kLabelStyle, 0.0),
                                           {"95", ShieldStyle(Shield::Interstate, 2), 2e4},
                                           {"I-95", kLabelStyle, -2e4}}) {
    const std::vector<Point> places = FindLabel(name, style);
    ASSERT_EQ(places.size(), 1u) << name;
    EXPECT_TRUE(Rect::At(PixelAt(north, 0), 1, 1).Inset(-2).Contains(places[0])) << name;
  }
}

TEST_F(MapRendererTest, APointHasTheMapsOwnIconOrElseADot) {
  const IconBitmap redSquare{.width = 6, .height = 6, .bitsPerPixel = 4, .image = Bytes(18, 0x77)};
  AddMember({"icons.ics", *mkmap::EncodeIconSet({&redSquare, 1})});
  Layer("Places", GeometryKind::Point, "BLACK MCOMBO_POINT",
        {{.parts = {Path(kHere, {{0, 0}})}, .subtype = 1}, {.parts = {Path(kHere, {{0, 100}})}, .subtype = 2}});
  LoadLayers("[COLORS4BITS]\nATTR2POINT=2 1 256 2 257");
  ASSERT_TRUE(OpenIconSetFile(IconSetKind::BaseMap, "icons.ics"));
  Draw(kHere, 4);
  EXPECT_EQ(At(0, 0), colour::Red);
  EXPECT_EQ(Count(colour::Red), 36);
  EXPECT_EQ(At(0, 100), colour::Black);
}

TEST_F(MapRendererTest, APointOfInterestShowsItsSymbolWhileItsCategoryIsOn) {
  LoadTown();
  Draw(kHere, 3);
  const std::vector<Point> banks = FindSymbol("ATM");
  ASSERT_EQ(banks.size(), 1u);
  EXPECT_TRUE(Rect::At(PixelAt(-25, -50), 1, 1).Inset(-1).Contains(banks[0]));

  PoiCategoryList categories(MapWorld::Instance().Set().search);
  for (std::size_t i = 0; i < categories.Count(); ++i) categories.SetShown(i, categories.Name(i) != "Banks");
  Draw(kHere, 3);
  EXPECT_THAT(FindSymbol("ATM"), testing::IsEmpty());
  EXPECT_EQ(FindSymbol("PLUS").size(), 1u);
}

TEST_F(MapRendererTest, TheDetailMapGivesWayToItsOutlineAndMarineUseColoursTheGround) {
  LoadTown();
  Draw(kHere, 9);
  EXPECT_EQ(Count(colour::Green), 0);
  EXPECT_EQ(picture.At(MapWorld::Instance().View().WorldToScreen(MapWorld::Instance().Set().maps[1].outline[2])),
            colour::Black);
  Draw(Offset(kHere, 0, 3000), 7);
  EXPECT_EQ(Count(colour::Green), 0) << "the view's centre is outside the town";
  Draw(kHere, 7);
  EXPECT_GT(Count(colour::Green), 0);

  WriteSettings(setting::MapPrimaryUsage, MapUsage::Marine);
  Draw(kHere, 3);
  EXPECT_EQ(At(50, -100), colour::Yellow);
}

TEST_F(MapRendererTest, WhereADetailMapIsDrawnTheBaseMapAddsOnlyItsSymbols) {
  MountContainer(CrossroadsMap(), ContainerSlot::Detail);
  const LatLon elsewhere = Offset(kHere, 0, 1e5);
  const auto square = [](LatLon centre) {
    return mkmap::MapFeature{.parts = {Path(centre, {{20, 20}, {20, 120}, {120, 120}, {120, 20}})}};
  };
  Layer("Land", GeometryKind::Area, "RED SOLID_FILL", {square(kHere), square(elsewhere)});
  Layer("Signs", GeometryKind::Area, "MAGENTA SOLID_FILL", {square(Offset(kHere, -150, 0))});
  LoadLayers("S_LAYS=1 1");
  Draw(kHere, 4);
  EXPECT_EQ(Count(colour::Red), 0);
  EXPECT_GT(Count(colour::Magenta), 1000);
  Draw(elsewhere, 4);
  EXPECT_GT(Count(colour::Red), 1000) << "beyond the detail map";
}

TEST_F(MapRendererTest, ContoursLieUnderTheFeaturesAndShowThroughParks) {
  struct PaintedRelief : MapRelief {
    std::optional<int> SampleReliefElevation(MapPoint) override { return std::nullopt; }
    void PrepareForZoom(const ViewTransform&, int zoomLevel) override { level = zoomLevel; }
    void Draw(MapPainter& painter, const ViewTransform&, Rect rect, StreetNamePlacer&) override {
      painter.DrawLine({{rect.left, kMapImageCentre.y}, {rect.right, kMapImageCentre.y}}, colour::Orange, 200);
    }
    bool IsShown() const override { return level == 4; }
    std::optional<float> ElevationAt(MapPoint) override { return std::nullopt; }
    int level = 0;
  };
  LoadTown();
  MapWorld::Instance().SetRelief(std::make_unique<PaintedRelief>());
  Draw(kHere, 4);
  EXPECT_EQ(Across(0, -300, colour::Orange), kMainRoad);
  EXPECT_EQ(At(170, -230), colour::Orange);
  WriteSettings(setting::ShowTopoLines, false);
  Draw(kHere, 4);
  EXPECT_EQ(At(170, -230), colour::Green);
}

TEST_F(MapRendererTest, OverlaysLieInOrderAndLeaveNoTraceOfTheirEarlierState) {
  LoadTown();
  MapImage image(MapWorld::Instance());
  const auto dot = [](Point pixel, Colour colour) {
    return [=](MapPainter& painter, const MapWorld&) { painter.DrawLine({pixel, pixel}, colour); };
  };
  image.SetOverlay(OverlayLayer::Waypoints, dot({5, 5}, colour::PaleBlue));
  image.SetOverlay(OverlayLayer::Track, dot({5, 5}, colour::PaleGreen));
  image.SetOverlay(OverlayLayer::Raster, dot({5, 5}, colour::Orange));
  image.RebuildMapImage();
  image.DrawMapOverlays();
  EXPECT_EQ(image.Canvas().Image().At({5, 5}), colour::PaleBlue);

  image.SetOverlay(OverlayLayer::Waypoints, {});
  image.SetOverlay(OverlayLayer::Track, dot({9, 9}, colour::PaleGreen));
  image.DrawMapOverlays();
  EXPECT_EQ(image.Canvas().Image().At({5, 5}), colour::Orange);
}

TEST_F(MapRendererTest, TheWorldAndTheTownShowAtEveryLevel) {
  LoadTown();
  DrawEveryLevel("town", kHere, 1, 8);
  DrawEveryLevel("world", Degrees(51.5, 0.5), 9, ScaleLevels::kLastLevel);
}

TEST_F(MapRendererTest, MonacoShowsAtEveryLevel) {
  REQUIRE_FIELD_DATA("maps");
  MountBuiltMap(ContainerSlot::Base);
  MountContainer(MonacoMap(), ContainerSlot::Detail);
  Load();
  DrawEveryLevel("monaco", kMonacoCentre, 1, ScaleLevels::kLastLevel);
}

TEST(TextPlacement, PutsATextAtACornerOrAlongASideOfItsBox) {
  const std::pair<std::uint8_t, Point> cases[] = {
      {0x00, {108, 205}}, {0x08, {100, 200}}, {0x10, {168, 280}}, {0xF1, {228, 205}}, {0x02, {228, 205}},
      {0x73, {108, 270}}, {0x04, {228, 200}}, {0x05, {108, 355}}, {0x0E, {108, 360}}, {0x0F, {236, 360}},
  };
  for (const auto& [placement, corner] : cases) {
    EXPECT_EQ(PlaceTextInBox({100, 200, 270, 370}, 34, 10, placement), Rect::At(corner, 34, 10)) << int{placement};
  }
}

}  // namespace
}  // namespace plotvista::test
