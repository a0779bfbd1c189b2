#pragma once

#include "mapview/geometry/view_transform.h"
#include "mapview/gfx/map_painter.h"
#include "mapview/raster/geo_reference.h"
#include "mapview/raster/tiff_image.h"
#include "platform/files/volumes.h"

namespace plotvista {

/// An open GeoTIFF, which draws itself into any view.
class RasterMap {
 public:
  /// A failure says why the file cannot be used.
  static Result<RasterMap> Open(std::string_view name, Volume volume);

  /// Its outline; and its picture, unless that would be shrunk or enlarged more than eightfold.
  /// `beforeLongRead` is called when its file has to be read for some time first.
  void Draw(MapPainter& painter, const ViewTransform& view, const std::function<void()>& beforeLongRead = {});

  const WatchedFile& Watched() const { return image_.Watched(); }
  /// See `TiffImage`.
  bool Recover() { return image_.Recover(); }

 private:
  RasterMap(TiffImage image, GeoReference reference) : image_(std::move(image)), reference_(std::move(reference)) {}

  /// The same view a whole number of turns east or west, where it is nearest to the raster.
  ViewTransform Nearest(ViewTransform view) const;
  /// Clockwise from the raster's first pixel, and closed.
  std::vector<MapPoint> OutlineIn(const ViewTransform& view) const;
  void DrawPicture(MapPainter& painter, Rect area, const ViewTransform& view,
                   const std::function<void()>& beforeLongRead);
  /// For each pixel of `area`, row by row, the raster's pixel that it shows.
  std::vector<Point> PixelsUnder(Rect area, const ViewTransform& view) const;

  TiffImage image_;
  GeoReference reference_;
};

}  // namespace plotvista
