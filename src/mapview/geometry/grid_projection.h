#pragma once

#include "mapview/geometry/view_transform.h"

namespace plotvista {

/// Takes the integer coordinates of one data set, a map layer or a job, straight to pixels. It is a copy of the view at
/// one moment and cheap to make. Any 32-bit point lands on its nearest pixel, or is clamped like WorldToScreen.
class GridProjection {
 public:
  GridProjection(const ViewTransform& view, const UnitFrame& frame);

  Point FixedToScreen(UnitPoint point) const {
    return RoundToPixel(toScreen_({static_cast<double>(point.x), static_cast<double>(point.y)}));
  }
  /// The rectangle around the four corners.
  Rect FixedRectToScreenBox(const UnitBox& box) const;

 private:
  Affine toScreen_;
};

}  // namespace plotvista
