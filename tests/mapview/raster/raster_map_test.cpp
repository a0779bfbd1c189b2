#include <gmock/gmock.h>

#include <random>

#include "core/store/settings.h"
#include "mapview/raster/raster_map_overlay.h"
#include "tests/support/map_view/test_map_view.h"
#include "tests/support/raster/test_geotiff.h"

namespace plotvista::test {
namespace {

using testing::HasSubstr;

constexpr MapPoint kMuseumDegrees{9.901, 49.2};
/// As GDAL writes it, which gives no EPSG code for this projection.
constexpr const char* kEsriWebMercator =
    R"(PROJCS["WGS_1984_Web_Mercator_Auxiliary_Sphere",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",)"
    R"(SPHEROID["WGS_1984",6378137.0,298.257223563]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],)"
    R"(PROJECTION["Mercator_Auxiliary_Sphere"],PARAMETER["False_Easting",0.0],PARAMETER["False_Northing",0.0],)"
    R"(PARAMETER["Central_Meridian",0.0],PARAMETER["Standard_Parallel_1",0.0],PARAMETER["Auxiliary_Sphere_Type",0.0],)"
    R"(UNIT["Meter",1.0]])";

class RasterMapTest : public MapScreenTest {
 protected:
  void Show(const TestGeoTiff& file) {
    file.Write(PathOf("photo.tif"));
    WriteSettings(setting::RasterMapName, "PHOTO.TIF");
    const Result<void> opened = OpenRasterMapFromSettings();
    ASSERT_TRUE(opened) << opened.Error().message;
  }

  std::vector<Point> Find(Colour colour) {
    MapImage image(view->World());
    image.SetOverlay(OverlayLayer::Raster, plugins.drawRasterOverlay);
    image.RebuildMapImage();
    std::vector<Point> found;
    for (int i = 0; const Colour pixel : image.Canvas().Image().Pixels()) {
      if (pixel == colour) found.push_back({i % kMapImageRect.Width(), i / kMapImageRect.Width()});
      ++i;
    }
    return found;
  }

  void ExpectMarkAt(LatLon position) {
    const std::vector<Point> mark = Find(kRasterMark);
    ASSERT_FALSE(mark.empty());
    MapPoint middle;
    for (const Point pixel : mark) middle = middle + ToExact(pixel) * (1.0 / mark.size());
    const MapPoint off = middle - ToExact(view->World().GeographicToScreen(position));
    EXPECT_LT(std::hypot(off.x, off.y), 1);
  }

  RasterMapOverlay overlay;
};

TEST_F(RasterMapTest, TheFileIsInUseWhileItIsShown) {
  Show({.markAt = kMuseumDegrees, .pixelSize = 5e-5});
  EXPECT_TRUE(VolumeFolder(Volume::Internal).IsInUse("photo.tif"));
  WriteSettings(setting::RasterMapName, "");
  ASSERT_TRUE(OpenRasterMapFromSettings());
  EXPECT_FALSE(VolumeFolder(Volume::Internal).IsInUse("photo.tif"));
}

TEST_F(RasterMapTest, AMarkedPixelLiesOnItsPlaceUprightAndTurned) {
  // The projected coordinates of the museum are those that cs2cs gives.
  const TestGeoTiff files[] = {
      {.markAt = kMuseumDegrees, .pixelSize = 5e-5},
      {.markAt = kMuseumDegrees, .pixelSize = 5e-5, .tiled = true, .pixelIsPoint = true},
      {.markAt = {565636.75, 5450079.91}, .pixelSize = 4, .epsg = 32632, .tiled = true},
      {.markAt = {1102174.28, 6308865.60}, .pixelSize = 6, .epsg = 3857},
      {.markAt = {565636.75, 5450079.91}, .pixelSize = 4, .epsg = 32632, .esriText = ""},
      {.markAt = {1102174.28, 6308865.60}, .pixelSize = 6, .esriText = kEsriWebMercator},
  };
  OpenMap(3, Offset(kMuseum, 70, -90));
  for (const TestGeoTiff& file : files) {
    Show(file);
    for (const int degrees : {0, 37, 53, 110, 160}) {
      SCOPED_TRACE(testing::Message() << file.epsg << " turned on by " << degrees);
      view->World().RotateViewAbout(degrees);
      ExpectMarkAt(kMuseum);
    }
  }
}

TEST_F(RasterMapTest, ReachesAcrossTheDateLine) {
  OpenMap(3, Degrees(-17, -179.9995));
  Show({.markAt = {180.001, -17}});
  ExpectMarkAt(Degrees(-17, -179.999));
}

TEST_F(RasterMapTest, IsOnlyOutlinedBeyondEightTimesItsSizeOrAnEighth) {
  OpenMap(1, Offset(kMuseum, 30, -30));
  Show({.markAt = kMuseumDegrees});  // Pixels of 1.5 by 2.2 m.
  for (const auto& [level, drawn] : {std::pair{1, false}, {2, true}, {5, true}, {7, false}}) {
    view->SetZoomLevel(level);
    EXPECT_EQ(!Find(kRasterPaper).empty(), drawn) << level;
  }
  const Point corner = view->World().GeographicToScreen(Degrees(49.2 + 195.5 * 2e-5, 9.901 - 270.5 * 2e-5));
  EXPECT_THAT(Find(colour::Black), testing::Contains(corner));

  view->SetZoomLevel(4);
  WriteSettings(setting::RasterMapName, "");
  EXPECT_TRUE(OpenRasterMapFromSettings());
  EXPECT_TRUE(RedrawRequestWord::Instance().GetMapRedrawRequests().Has(MapRequest::Content));
  EXPECT_TRUE(Find(kRasterPaper).empty());
}

TEST_F(RasterMapTest, RefusesWhatItCannotPlace) {
  const std::pair<TestGeoTiff, const char*> cases[] = {
      {{.epsg = 0}, "no coordinate system"},
      {{.markAt = kMuseumDegrees, .epsg = 4230}, "datum"},
      {{.markAt = {565000, 5450000}, .pixelSize = 4, .epsg = 25832}, "datum"},
      {{.markAt = {565000, 5450000}}, "not lie on the earth"},
      {{.markAt = kMuseumDegrees, .pixelSize = 0}, "where its pixels lie"},
  };
  const auto failure = [] { return RasterMap::Open("bad.tif", Volume::Internal).Error().message; };
  EXPECT_THAT(failure(), HasSubstr("bad.tif"));
  for (const auto& [file, reason] : cases) {
    file.Write(PathOf("bad.tif"));
    EXPECT_THAT(failure(), HasSubstr(reason));
  }
  WriteText(PathOf("bad.tif"), "no picture");
  EXPECT_THAT(failure(), HasSubstr("no TIFF"));
}

TEST_F(RasterMapTest, ADamagedFileIsRefusedOrDrawnInPart) {
  OpenMap(4, kMuseum);
  TestGeoTiff{.markAt = kMuseumDegrees, .tiled = true}.Write(PathOf("whole.tif"));
  const std::string whole = ReadText(PathOf("whole.tif"));
  std::mt19937 random(1);
  int refused = 0, partial = 0;
  Show({.markAt = kMuseumDegrees});
  const std::size_t paper = Find(kRasterPaper).size();
  for (int round = 0; round < 40; ++round) {
    std::string damaged = whole;
    for (int i = 0; i < 4; ++i) damaged[random() % damaged.size()] = static_cast<char>(random());
    WriteText(PathOf("photo.tif"), damaged);
    refused += !OpenRasterMapFromSettings();
    const std::size_t shown = Find(kRasterPaper).size();
    partial += shown > 0 && shown < paper;
  }
  EXPECT_GT(refused, 0);
  EXPECT_GT(partial, 0);
}

}  // namespace
}  // namespace plotvista::test
