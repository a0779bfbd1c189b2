#include "mapview/geometry/grid_projection.h"

namespace plotvista {

GridProjection::GridProjection(const ViewTransform& view, const UnitFrame& frame) {
  const Affine& m = view.Forward();
  const MapPoint origin = m(frame.origin);
  toScreen_ = {m.a * frame.scale.x, m.b * frame.scale.y, m.c * frame.scale.x, m.d * frame.scale.y, origin.x, origin.y};
}

Rect GridProjection::FixedRectToScreenBox(const UnitBox& box) const {
  return RoundToPixels(MappedBounds(toScreen_, UnitFrame{}.ToMap(box)));
}

}  // namespace plotvista
