#include "mapview/raster/raster_map.h"

#include <algorithm>
#include <cmath>

namespace plotvista {
namespace {

constexpr double kSmallestRatio = 0.125;
constexpr double kLargestRatio = 8;
/// The sides of a projected raster are curves on the map.
constexpr int kStepsPerSide = 8;
/// Pixels. The projection is worked out on a lattice this wide, and interpolated in between.
constexpr int kLatticeStep = 16;

MapPoint Between(MapPoint from, MapPoint to, double share) { return from + (to - from) * share; }

bool IsWithinRatios(MapPoint from, MapPoint to, int rasterPixels) {
  const double drawn = std::round(std::hypot(to.x - from.x, to.y - from.y));
  return kSmallestRatio * rasterPixels <= drawn && drawn <= kLargestRatio * rasterPixels;
}

}  // namespace

Result<RasterMap> RasterMap::Open(std::string_view name, Volume volume) {
  const Result<std::filesystem::path> path = BuildVolumePath(name, volume);
  Result<TiffImage> image = path ? TiffImage::Open(*path) : path.Error();
  Result<GeoReference> reference = image ? GeoReference::Read(*image) : image.Error();
  if (!reference) return reference.Error();
  return RasterMap(std::move(*image), std::move(*reference));
}

void RasterMap::Draw(MapPainter& painter, const ViewTransform& mapView, const std::function<void()>& beforeLongRead) {
  const ViewTransform view = Nearest(mapView);
  const std::vector<MapPoint> outline = OutlineIn(view);
  if (IsWithinRatios(outline.front(), outline[kStepsPerSide], image_.Width()) &&
      IsWithinRatios(outline.front(), outline[3 * kStepsPerSide], image_.Height())) {
    MapRect box{outline.front(), outline.front()};
    for (const MapPoint point : outline) box = box.UnitedWith({point, point});
    DrawPicture(painter, RoundToPixels(box).Intersection(painter.Clip()), view, beforeLongRead);
  }
  for (std::size_t i = 1; i < outline.size(); ++i) {
    if (!std::isfinite(outline[i].x + outline[i - 1].x)) continue;
    painter.DrawLine({RoundToPixel(outline[i - 1]), RoundToPixel(outline[i])}, colour::Black);
  }
}

void RasterMap::DrawPicture(MapPainter& painter, Rect area, const ViewTransform& view,
                            const std::function<void()>& beforeLongRead) {
  if (area.Empty()) return;
  const std::vector<Colour> colours = image_.ReadPixels(PixelsUnder(area, view), beforeLongRead);
  Surface picture(area.Width(), area.Height());
  picture.SetTransparent(TiffImage::kNoPixel);
  for (int y = 0; y < area.Height(); ++y) {
    std::copy_n(colours.begin() + y * area.Width(), area.Width(), picture.Row(y).begin());
  }
  painter.DrawSymbolBitmap(picture, area.TopLeft() + Point{area.Width() / 2, area.Height() / 2});
}

ViewTransform RasterMap::Nearest(ViewTransform view) const {
  const MapPoint middle = reference_.PixelToWorld({image_.Width() / 2.0, image_.Height() / 2.0});
  const double turns = std::round((middle.x - view.ScreenToWorld(kMapImageCentre).x) / kWorldWidth);
  view.OffsetWorld({turns * kWorldWidth, 0});
  return view;
}

std::vector<MapPoint> RasterMap::OutlineIn(const ViewTransform& view) const {
  const double width = image_.Width(), height = image_.Height();
  const MapPoint corners[] = {{0, 0}, {width, 0}, {width, height}, {0, height}, {0, 0}};
  std::vector<MapPoint> outline;
  for (std::size_t side = 1; side < std::size(corners); ++side) {
    for (int step = 0; step < kStepsPerSide; ++step) {
      const MapPoint pixel = Between(corners[side - 1], corners[side], 1.0 * step / kStepsPerSide);
      outline.push_back(view.WorldToScreenExact(reference_.PixelToWorld(pixel)));
    }
  }
  outline.push_back(outline.front());
  return outline;
}

std::vector<Point> RasterMap::PixelsUnder(Rect area, const ViewTransform& view) const {
  const int columns = area.Width() / kLatticeStep + 2, rows = area.Height() / kLatticeStep + 2;
  std::vector<MapPoint> lattice;
  for (int node = 0; node < columns * rows; ++node) {
    const Point pixel = area.TopLeft() + Point{node % columns * kLatticeStep, node / columns * kLatticeStep};
    lattice.push_back(reference_.WorldToPixel(view.ScreenToWorld(pixel)));
  }

  std::vector<Point> pixels;
  pixels.reserve(static_cast<std::size_t>(area.Width()) * area.Height());
  for (int y = 0; y < area.Height(); ++y) {
    for (int x = 0; x < area.Width(); ++x) {
      const MapPoint* const node = &lattice[y / kLatticeStep * columns + x / kLatticeStep];
      const double across = 1.0 * (x % kLatticeStep) / kLatticeStep, down = 1.0 * (y % kLatticeStep) / kLatticeStep;
      const MapPoint exact =
          Between(Between(node[0], node[1], across), Between(node[columns], node[columns + 1], across), down);
      pixels.push_back(RoundToPixel(MapPoint{std::floor(exact.x), std::floor(exact.y)}));
    }
  }
  return pixels;
}

}  // namespace plotvista
