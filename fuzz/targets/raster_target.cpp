// A GeoTIFF file. The libraries behind our reader are not instrumented: they guide nothing, and of their faults only
// crashes and wild calls of the C library show.

#include <geotiff.h>
#include <geovalues.h>
#include <xtiffio.h>

#include "fuzz/targets/targets.h"
#include "mapview/raster/geo_reference.h"
#include "tests/support/temp_folder.h"

namespace plotvista::fuzz {
namespace {

constexpr int kSide = 20, kBlockSide = 16;

struct Picture {
  int photometric;
  int samples;
  int compression;
  bool tiled;
  int projection;  ///< An EPSG code, `KvUserDefined`, or 0 for degrees.
};

constexpr Picture kPictures[] = {
    {PHOTOMETRIC_RGB, 3, COMPRESSION_PACKBITS, false, 0},
    {PHOTOMETRIC_RGB, 4, COMPRESSION_ADOBE_DEFLATE, true, 0},
    {PHOTOMETRIC_RGB, 3, COMPRESSION_JPEG, true, 0},
    {PHOTOMETRIC_PALETTE, 1, COMPRESSION_LZW, false, PCS_WGS84_UTM_zone_32N},
    {PHOTOMETRIC_MINISBLACK, 1, COMPRESSION_NONE, false, KvUserDefined},
};

void WriteKeys(TIFF* file, int projection) {
  const double pixel = projection ? 2 : 2e-5;
  const double tiePoint[] = {0, 0, 0, projection ? 5e5 : 9.9, projection ? 5.4e6 : 49.2, 0},
               scale[] = {pixel, pixel, 0};
  TIFFSetField(file, TIFFTAG_GEOTIEPOINTS, 6, tiePoint);
  TIFFSetField(file, TIFFTAG_GEOPIXELSCALE, 3, scale);

  GTIF* const keys = GTIFNew(file);
  const auto set = [&](geokey_t key, int value) { GTIFKeySet(keys, key, TYPE_SHORT, 1, value); };
  set(GTModelTypeGeoKey, projection ? ModelTypeProjected : ModelTypeGeographic);
  set(GTRasterTypeGeoKey, RasterPixelIsArea);
  set(GeographicTypeGeoKey, GCS_WGS_84);
  if (projection) set(ProjectedCSTypeGeoKey, projection);
  if (projection == KvUserDefined) {
    set(ProjCoordTransGeoKey, CT_TransverseMercator);
    set(ProjLinearUnitsGeoKey, Linear_Meter);
    GTIFKeySet(keys, ProjNatOriginLongGeoKey, TYPE_DOUBLE, 1, 9.0);
    GTIFKeySet(keys, ProjScaleAtNatOriginGeoKey, TYPE_DOUBLE, 1, 0.9996);
  }
  GTIFWriteKeys(keys);
  GTIFFree(keys);
}

void WritePicture(TIFF* file, const Picture& picture) {
  constexpr int kBits = 4;  // Keeps a palette small.
  const bool hasPalette = picture.photometric == PHOTOMETRIC_PALETTE;
  TIFFSetField(file, TIFFTAG_IMAGEWIDTH, kSide);
  TIFFSetField(file, TIFFTAG_IMAGELENGTH, kSide);
  TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, picture.samples);
  TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, picture.samples == 1 ? kBits : 8);
  TIFFSetField(file, TIFFTAG_PHOTOMETRIC, picture.photometric);
  TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(file, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
  TIFFSetField(file, TIFFTAG_COMPRESSION, picture.compression);
  TIFFSetField(file, picture.tiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, kBlockSide);
  if (picture.tiled) TIFFSetField(file, TIFFTAG_TILEWIDTH, kBlockSide);
  const std::vector<std::uint16_t> shades(1 << kBits, 0x8000);
  if (hasPalette) TIFFSetField(file, TIFFTAG_COLORMAP, shades.data(), shades.data(), shades.data());
  WriteKeys(file, picture.projection);

  for (std::uint32_t number = 0; number < (picture.tiled ? 4U : 2U); ++number) {
    Bytes block(picture.tiled ? TIFFTileSize(file) : TIFFStripSize(file), 0xC0);
    (picture.tiled ? TIFFWriteEncodedTile : TIFFWriteEncodedStrip)(file, number, block.data(), std::ssize(block));
  }
}

std::vector<Bytes> MakeSeeds() {
  const test::TempFolder folder;
  std::vector<Bytes> seeds;
  for (const Picture& picture : kPictures) {
    TIFF* const file = XTIFFOpen((folder / "seed").c_str(), "w");
    WritePicture(file, picture);
    XTIFFClose(file);
    seeds.push_back(test::ReadBytes(folder / "seed"));
  }
  return seeds;
}

bool Read(ByteSpan input) {
  const test::TempFolder folder;
  MemBudget budget;
  test::WriteBytes(folder / "map", input);
  Result<TiffImage> image = TiffImage::Open(folder / "map");
  if (!image) return false;
  const int right = image->Width() - 1, bottom = image->Height() - 1;
  const std::vector<Colour> colours =
      image->ReadPixels(std::array<Point, 5>{{{0, 0}, {right, 0}, {0, bottom}, {right, bottom}, {right + 1, -1}}});

  const Result<GeoReference> reference = GeoReference::Read(*image);
  if (!reference) return false;
  const MapPoint corner = reference->WorldToPixel(reference->PixelToWorld(ToExact(Point{right, bottom})));
  return RoundToPixel(corner) == Point{right, bottom} && colours[3] != TiffImage::kNoPixel;
}

}  // namespace

const Target kRasterMap{"raster-map", Read, MakeSeeds, 200};

}  // namespace plotvista::fuzz
