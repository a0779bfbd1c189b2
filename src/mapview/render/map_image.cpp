#include "mapview/render/map_image.h"

#include "mapview/render/map_renderer.h"
#include "mapview/world/redraw_requests.h"

namespace plotvista {
namespace {

constexpr Rect kNarrowImageRect = {15, 0, 367, 367};

bool OverlaysWanted(MapRequests requests) {
  return !requests.Empty() && requests != MapRequest::ZoomIn && requests != MapRequest::ZoomOut &&
         !requests.Has(MapRequest::FullRedraw);
}

}  // namespace

void MapImage::RebuildMapImage(ImageExtent extent) {
  DrawMapGroups(world_, canvas_, extent == ImageExtent::Narrow ? kNarrowImageRect : kMapImageRect);
  overlaysDue_ = true;
}

bool MapImage::DrawMapOverlays() {
  if (!overlaysDue_ || !OverlaysWanted(GetMapRedrawRequests())) return false;
  overlaysDue_ = false;
  for (const auto& [layer, draw] : overlays_) {
    if (draw) draw(canvas_, world_);
  }
  return true;
}

}  // namespace plotvista
