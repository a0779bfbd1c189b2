#include "mapview/render/layer_view.h"

#include <cstdlib>

namespace plotvista {
namespace {

constexpr int kLeastUnitsForThinning = 3;
/// In pixels. The vertex at which an edge this long starts is kept, so that the edge keeps its direction.
constexpr int kLongEdge = 4;

const UnitFrame& FrameOf(MapWorld& world, std::size_t layer) {
  return world.Set().databases->GetDatabase(layer)->Header().frame;
}

}  // namespace

LayerView::LayerView(MapWorld& world, std::size_t number)
    : world_(world), number_(number), projection_(world.View(), FrameOf(world, number)) {
  const UnitBox shown = FrameOf(world, number).ToUnits(world.View().ScreenRectToWorldBox(kMapImageRect));
  const std::int64_t across = (std::int64_t{shown.max.x} - shown.min.x + 1) / kMapImageRect.right;
  const std::int64_t down = (std::int64_t{shown.max.y} - shown.min.y + 1) / kMapImageRect.bottom;
  if (across >= kLeastUnitsForThinning && down >= kLeastUnitsForThinning) {
    unitsPerPixelX_ = across;
    unitsPerPixelY_ = down;
  }
}

bool LayerView::WithinPixels(UnitPoint a, UnitPoint b, int pixels) const {
  return std::abs(std::int64_t{a.x} - b.x) < pixels * unitsPerPixelX_ &&
         std::abs(std::int64_t{a.y} - b.y) < pixels * unitsPerPixelY_;
}

void LayerView::ProjectLine(std::span<const UnitPoint> points, std::vector<Point>& pixels) const {
  UnitPoint kept = points.front();
  pixels.assign(1, ToScreen(kept));
  for (const UnitPoint point : points.subspan(1)) {
    if (WithinPixels(point, kept, 1)) continue;
    kept = point;
    if (const Point pixel = ToScreen(point); pixel != pixels.back()) pixels.push_back(pixel);
  }
}

void LayerView::ProjectRing(const AreaRing& ring, std::vector<RingVertex>& vertices) const {
  vertices.clear();
  const std::size_t count = ring.edgeVisible.size();
  std::size_t kept = 0;
  for (std::size_t i = 0; i < count; ++i) {
    const bool needless = i != 0 && i + 1 != count && ring.edgeVisible[i] && ring.edgeVisible[kept] &&
                          WithinPixels(ring.points[i], ring.points[kept], 1) &&
                          WithinPixels(ring.points[i], ring.points[i + 1], kLongEdge);
    if (needless) continue;
    kept = i;
    vertices.push_back({ToScreen(ring.points[i]), ring.edgeVisible[i] != 0});
  }
}

}  // namespace plotvista
