#pragma once

#include <memory>

#include "mapview/geometry/affine.h"
#include "mapview/raster/tiff_image.h"

struct pj_ctx;
struct PJconsts;

namespace plotvista {

/// Where on the earth the pixels of a GeoTIFF lie. Pixel (0, 0) covers the square from (0, 0) to (1, 1); world points
/// are longitude and negated latitude in degrees. A point that the projection cannot take comes out as no finite
/// number.
class GeoReference {
 public:
  /// Fails unless the file is in degrees of WGS 84, or in a projection of that datum.
  static Result<GeoReference> Read(const TiffImage& image);

  /// Longitudes run on across the date line: they lie within half a turn of that of the image's middle.
  MapPoint PixelToWorld(MapPoint pixel) const;
  MapPoint WorldToPixel(MapPoint world) const;

 private:
  struct Release {
    void operator()(pj_ctx* context) const;
    void operator()(PJconsts* projection) const;
  };

  bool SetProjection(const std::string& definition);

  std::unique_ptr<pj_ctx, Release> context_;
  std::unique_ptr<PJconsts, Release> projection_;  ///< From degrees to the model; none when that is in degrees.
  Affine pixelToModel_;
  Affine modelToPixel_;
  double middleLongitude_ = 0;
};

}  // namespace plotvista
