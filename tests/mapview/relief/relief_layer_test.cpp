#include "mapview/relief/relief_layer.h"

#include <gmock/gmock.h>

#include "core/store/settings.h"
#include "mapview/labels/street_name_placer.h"
#include "mapview/relief/elevations.h"
#include "mapview/render/map_renderer.h"
#include "tests/mapview/cone_map.h"
#include "tests/support/maps/test_terrain.h"

namespace plotvista::test {
namespace {

class ReliefLayerTest : public MapScreenTest {
 protected:
  /// The relief alone. Gives the true height under each pixel of a contour.
  std::vector<double> DrawContours() {
    MapCanvas canvas;
    MapPainter painter = canvas.Paint();
    labels.Reset(kMapImageRect);
    view->World().Relief()->Draw(painter, view->World().View(), kMapImageRect, labels);
    std::vector<double> heights;
    for (int i = 0; const Colour pixel : canvas.Image().Pixels()) {
      if (pixel == kContourColour) heights.push_back(HeightAt({i % kMapImageRect.Width(), i / kMapImageRect.Width()}));
      ++i;
    }
    return heights;
  }
  double HeightAt(Point pixel) { return ConeHeight(view->World().ScreenToGeographic(pixel)); }

  /// Contours every `interval` units lie within 2 pixels of their circles, and each label stands beside its own.
  void ExpectTrueContours(int interval, double metresPerUnit) {
    const double metresPerPixel = 0.01155 * ScaleLevels::GetZoomLevelScale(view->GetZoomLevel()) / 4;
    const std::vector<double> heights = DrawContours();
    EXPECT_GT(heights.size(), 500);
    double worst = 0;
    for (const double height : heights) {
      if (height > 30 && height < 560)
        worst = std::max(worst, std::abs(std::remainder(height, interval * metresPerUnit)));
    }
    EXPECT_LE(worst / metresPerPixel, 2);

    const double beside = labels.CharacterHeight() / 2 - 0.5;  // The shift is cut to whole pixels on each axis.
    int labelled = 0;
    for (int number = 0; number * metresPerUnit < 600; number += interval) {
      for (const auto& [from, to] : labels.PlacesOf(std::to_string(number))) {
        EXPECT_TRUE(number % (5 * interval) == 0 || view->GetZoomLevel() <= 4) << number;
        const double off = HeightAt({(from.x + to.x) / 2, (from.y + to.y) / 2}) - number * metresPerUnit;
        EXPECT_NEAR(std::abs(off) / metresPerPixel, beside, 3) << number;
        ++labelled;
      }
    }
    EXPECT_GT(labelled, 1);
  }

  /// A slope through sea level at 0 N 0 E, with these keys in its level.
  void OpenSlope(const std::string& keys) {
    Members members = CrossroadsMap();
    members.push_back(TerrainFile("a.elv", {-1, -1, 0, 0}, [](double east, double) { return 10 * east; }));
    members.push_back(ProfileMember("topo3d.ini", "[BLX0]\n" + keys + "\n"));
    view.reset();
    OpenMap(7, Degrees(0.001, 0.001), members);
  }

  StreetNamePlacer labels;
};

TEST_F(ReliefLayerTest, ContoursAndLabelsStayTrueWhilePanningZoomingAndTurning) {
  OpenMap(5, Offset(kCrossroads, 200, 700), ConeMap());
  for (const auto& [level, metres, feet] : {std::tuple{5, 10, 40}, {6, 20, 50}, {4, 10, 40}}) {
    view->SetZoomLevel(level);
    for (const int degrees : {0, 0, 50, 0, 125}) {
      SCOPED_TRACE(testing::Message() << "level " << level << ", turned on by " << degrees);
      view->World().RotateViewAbout(degrees);
      view->World().SetViewCentre(view->World().ScreenToGeographic(kMapImageCentre + Point{23, -31}));
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      ExpectTrueContours(metres, 1);
      WriteSettings(setting::DistanceUnit, DistanceUnit::MilesFeet);
      ExpectTrueContours(feet, 0.3048);
    }
  }
}

TEST_F(ReliefLayerTest, GivesHeightsWhereThereIsTerrain) {
  const LatLon slope = Offset(kCrossroads, 400, 300), beyond = Offset(kCrossroads, 0, 30'000);
  EXPECT_FALSE(SampleReliefElevation(slope));
  OpenMap(4, kCrossroads, ConeMap());
  WriteSettings(setting::ShowTopoLines, false);
  EXPECT_TRUE(DrawContours().empty());
  view->EnterCursorView(slope);
  EXPECT_NEAR(view->Info().elevation.value(), 475, 1);

  view->EnterCursorView(beyond);
  EXPECT_FALSE(view->World().ReliefShadingActive());
  view->EnterCursorView(slope);
  view->SetZoomLevel(15);
  EXPECT_FALSE(view->World().ReliefShadingActive());
  EXPECT_THAT(SampleElevations(std::array{slope, beyond}), testing::ElementsAre(475, std::nullopt));
}

TEST_F(ReliefLayerTest, FollowsItsConfiguration) {
  const std::string level = "total_blx_scale=1 1\n0=a.elv, the coast\nlower_scale_index=7\n";
  const auto isLabelled = [this](const char* text) { return !labels.PlacesOf(text).empty(); };
  OpenSlope(level);
  EXPECT_FALSE(DrawContours().empty());  // Every 100 m, for want of an interval.
  EXPECT_FALSE(isLabelled("500"));

  OpenSlope(level + "params=20 50 5\nlabel_mode=3");
  DrawContours();
  EXPECT_TRUE(isLabelled("20") && isLabelled("-40"));
  EXPECT_FALSE(isLabelled("0"));

  OpenSlope(level + "params=20 50 5\nlabel_mode=3\nauto_step=0\nscreen_mesh=16\nmemory=0 0 0 2000000000");
  WriteSettings(setting::DistanceUnit, DistanceUnit::MilesFeet);
  DrawContours();
  EXPECT_TRUE(isLabelled("328"));

  for (const char* keys : {"total_blx_scale=0 1", "total_blx_scale=2 1\n0=a.elv", "total_blx_scale=1 1\n0=b.elv",
                           "total_blx_scale=2000000000 2000000000\n0=a.elv"}) {
    OpenSlope(keys);
    EXPECT_FALSE(HasReliefLayer()) << keys;
  }
}

TEST_F(ReliefLayerTest, TheTownAndItsHillLookTheSameAtAnyMemoryBudget) {
  MountBuiltMap(ContainerSlot::Base);
  MountBuiltMap(ContainerSlot::Detail);
  WriteSettings(setting::ShowTopoLines, true);
  const auto drawWithin = [this](std::size_t limit) {
    mapStore.budget.SetLimit(limit);
    const std::unique_ptr<MapView> town = std::move(*OpenMapView());
    std::vector<Colour> pixels;
    for (const int level : {3, 5, 12, 5}) {
      town->SetZoomLevel(level);
      town->World().SetViewCentre(kCrossroads);
      town->World().UpdateLayerVisibility();
      MapCanvas canvas;
      DrawMapGroups(town->World(), canvas, kMapImageRect);
      std::ranges::copy(canvas.Image().Pixels(), std::back_inserter(pixels));
    }
    return pixels;
  };
  const std::vector<Colour> unlimited = drawWithin(MemBudget::kUnlimited);
  EXPECT_GT(std::ranges::count(unlimited, kContourColour), 500);
  EXPECT_TRUE(drawWithin(0) == unlimited);
  EXPECT_EQ(mapStore.budget.InUse(), 0U);
}

}  // namespace
}  // namespace plotvista::test
