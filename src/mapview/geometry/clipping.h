#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/display/geometry.h"

// Both clippers follow Liang and Barsky (Communications of the ACM 26, 1983). They take any 32-bit coordinates, and
// truncate the points they make towards zero.

namespace plotvista {

struct Segment {
  Point from;
  Point to;

  /// Truncated towards zero.
  constexpr Point Midpoint() const {
    return {static_cast<int>((std::int64_t{from.x} + to.x) / 2), static_cast<int>((std::int64_t{from.y} + to.y) / 2)};
  }
  bool operator==(const Segment&) const = default;
};

/// The part of the segment within `rect`, in the same direction.
std::optional<Segment> ClipSegmentToRect(Segment segment, Rect rect);

/// The part of a ring within `rect`. The last point joins the first, here and in the result, which may run to and fro
/// along the border where the ring lies outside.
std::vector<Point> ClipPointListToRect(std::span<const Point> ring, Rect rect);

/// The ring with fewer points, which covers the same of `rect`: runs of points beyond one of its sides are cut short.
/// It makes no new points, so the edges that reach into `rect` stay as they are.
std::vector<Point> ShortenRingOutsideRect(std::span<const Point> ring, Rect rect);

}  // namespace plotvista
