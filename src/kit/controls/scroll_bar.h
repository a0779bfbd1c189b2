#pragma once

#include "kit/drawing/painter.h"

namespace plotvista {

/// The bar at the right of a control that shows `shown` of its `total` rows, from row `first` on.
struct ScrollBar {
  static constexpr int kWidth = 11;

  Rect area;
  int first = 0;
  int shown = 0;
  int total = 0;

  void Draw(Painter& painter) const;
  /// The first row after a tap: one further on an arrow, a page further beside the thumb.
  int FirstAfterTap(Point point) const;
  /// While the pen is moved from `start`: from the bar it takes the thumb along, and from beside it the rows.
  int FirstAfterSwipe(Point start, Point now) const;
  Rect Thumb() const;
};

}  // namespace plotvista
