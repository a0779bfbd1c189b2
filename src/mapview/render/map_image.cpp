#include "mapview/render/map_image.h"

#include "mapview/render/map_renderer.h"

namespace plotvista {
namespace {

constexpr Rect kNarrowImageRect = {15, 0, 367, 367};

}  // namespace

void MapImage::RebuildMapImage(ImageExtent extent) {
  drawnRect_ = extent == ImageExtent::Narrow ? kNarrowImageRect : kMapImageRect;
  DrawMapGroups(world_, canvas_, drawnRect_);
  MapPainter painter = canvas_.Paint();
  if (const DrawOverlay& drawRasterOverlay = overlays_[OverlayLayer::Raster]) drawRasterOverlay(painter, world_);
  withoutOverlays_ = canvas_;
}

void MapImage::DrawMapOverlays() {
  canvas_ = withoutOverlays_;
  MapPainter painter = canvas_.Paint();
  for (const auto& [layer, draw] : overlays_) {
    if (draw && layer != OverlayLayer::Raster) draw(painter, world_);
  }
}

}  // namespace plotvista
