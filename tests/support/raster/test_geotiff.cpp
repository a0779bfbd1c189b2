#include "tests/support/raster/test_geotiff.h"

#include <geotiff.h>
#include <geovalues.h>
#include <xtiffio.h>

#include <string>
#include <vector>

namespace plotvista::test {
namespace {

constexpr int kBlockSide = 64;

void WriteKeys(TIFF* file, const TestGeoTiff& spec) {
  const double half = spec.pixelIsPoint ? 0 : 0.5;
  const double tiePoint[] = {spec.mark.x + half, spec.mark.y + half, 0, spec.markAt.x, spec.markAt.y, 0};
  const double scale[] = {spec.pixelSize, spec.pixelSize, 0};
  TIFFSetField(file, TIFFTAG_GEOTIEPOINTS, 6, tiePoint);
  TIFFSetField(file, TIFFTAG_GEOPIXELSCALE, 3, scale);

  const bool inDegrees = spec.epsg / 1000 == 4;
  GTIF* const keys = GTIFNew(file);
  const int model = spec.esriText ? KvUserDefined : inDegrees ? ModelTypeGeographic : ModelTypeProjected;
  GTIFKeySet(keys, GTModelTypeGeoKey, TYPE_SHORT, 1, model);
  GTIFKeySet(keys, GTRasterTypeGeoKey, TYPE_SHORT, 1, spec.pixelIsPoint ? RasterPixelIsPoint : RasterPixelIsArea);
  GTIFKeySet(keys, inDegrees ? GeographicTypeGeoKey : ProjectedCSTypeGeoKey, TYPE_SHORT, 1, spec.epsg);
  if (spec.esriText) {
    const std::string text = std::string("ESRI PE String = ") + spec.esriText;
    GTIFKeySet(keys, PCSCitationGeoKey, TYPE_ASCII, 0, text.c_str());
  }
  GTIFWriteKeys(keys);
  GTIFFree(keys);
}

std::vector<std::uint8_t> PaintBlock(Rect block, Point mark) {
  std::vector<std::uint8_t> rgb;
  for (int y = block.top; y <= block.bottom; ++y) {
    for (int x = block.left; x <= block.right; ++x) {
      const bool marked = Rect::At(mark, 1, 1).Inset(-1).Contains(Point{x, y});
      const Colour colour = marked ? kRasterMark : x % 20 < 2 || y % 20 < 2 ? kRasterRuling : kRasterPaper;
      for (const int component : {colour.Red(), colour.Green(), colour.Blue()}) rgb.push_back(component);
    }
  }
  return rgb;
}

}  // namespace

void TestGeoTiff::Write(const std::filesystem::path& path) const {
  TIFF* const file = XTIFFOpen(path.c_str(), "w");
  TIFFSetField(file, TIFFTAG_IMAGEWIDTH, width);
  TIFFSetField(file, TIFFTAG_IMAGELENGTH, height);
  TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 3);
  TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 8);
  TIFFSetField(file, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
  TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(file, TIFFTAG_COMPRESSION, COMPRESSION_ADOBE_DEFLATE);
  TIFFSetField(file, tiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, kBlockSide);
  if (tiled) TIFFSetField(file, TIFFTAG_TILEWIDTH, kBlockSide);
  if (epsg != 0) WriteKeys(file, *this);

  const int blockWidth = tiled ? kBlockSide : width;
  std::uint32_t number = 0;
  for (int top = 0; top < height; top += kBlockSide) {
    for (int left = 0; left < width; left += blockWidth) {
      const int rows = tiled ? kBlockSide : std::min(kBlockSide, height - top);
      std::vector<std::uint8_t> rgb = PaintBlock(Rect::At({left, top}, blockWidth, rows), mark);
      (tiled ? TIFFWriteEncodedTile : TIFFWriteEncodedStrip)(file, number++, rgb.data(), std::ssize(rgb));
    }
  }
  XTIFFClose(file);
}

}  // namespace plotvista::test
