#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

// Map coordinates are degrees: x is the longitude and y is minus the latitude, so y grows downwards as on the screen.
// File units are the integers that a map database stores. All rectangles and boxes are closed.

namespace plotvista {

struct MapPoint {
  double x = 0;
  double y = 0;

  constexpr MapPoint operator+(MapPoint other) const { return {x + other.x, y + other.y}; }
  constexpr MapPoint operator-(MapPoint other) const { return {x - other.x, y - other.y}; }
  constexpr MapPoint operator*(double factor) const { return {x * factor, y * factor}; }
  bool operator==(const MapPoint&) const = default;
};

struct UnitPoint {
  std::int32_t x = 0;
  std::int32_t y = 0;

  bool operator==(const UnitPoint&) const = default;
};

/// An upright rectangle, given by its corners with the least and the greatest coordinates.
template <typename Point>
struct CornerRect {
  Point min;
  Point max;

  constexpr bool Contains(Point point) const { return Contains(CornerRect{point, point}); }
  constexpr bool Contains(const CornerRect& other) const {
    return min.x <= other.min.x && other.max.x <= max.x && min.y <= other.min.y && other.max.y <= max.y;
  }
  constexpr bool Meets(const CornerRect& other) const {
    return min.x <= other.max.x && other.min.x <= max.x && min.y <= other.max.y && other.min.y <= max.y;
  }

  /// Only meaningful when the two meet.
  constexpr CornerRect ClippedTo(const CornerRect& other) const {
    return {{std::max(min.x, other.min.x), std::max(min.y, other.min.y)},
            {std::min(max.x, other.max.x), std::min(max.y, other.max.y)}};
  }
  constexpr CornerRect UnitedWith(const CornerRect& other) const {
    return {{std::min(min.x, other.min.x), std::min(min.y, other.min.y)},
            {std::max(max.x, other.max.x), std::max(max.y, other.max.y)}};
  }

  bool operator==(const CornerRect&) const = default;
};

using MapRect = CornerRect<MapPoint>;
using UnitBox = CornerRect<UnitPoint>;

constexpr MapPoint CentreOf(const MapRect& rect) {
  return {(rect.min.x + rect.max.x) / 2, (rect.min.y + rect.max.y) / 2};
}

/// Of at least one point.
constexpr MapRect BoundsOf(std::span<const MapPoint> points) {
  MapRect bounds = {points.front(), points.front()};
  for (const MapPoint point : points) bounds = bounds.UnitedWith({point, point});
  return bounds;
}
constexpr MapRect BoundsOf(std::initializer_list<MapPoint> points) { return BoundsOf(std::span(points)); }

/// How one map database's file units lie on the map: coordinate = units x scale + origin.
struct UnitFrame {
  MapPoint scale{1, 1};  ///< Degrees for one unit, above 0.
  MapPoint origin;

  MapPoint ToMap(UnitPoint point) const { return {point.x * scale.x + origin.x, point.y * scale.y + origin.y}; }
  MapRect ToMap(const UnitBox& box) const { return {ToMap(box.min), ToMap(box.max)}; }

  /// Rounds half away from zero, and stops at the ends of the 32-bit range.
  UnitPoint ToUnits(MapPoint point) const;
  UnitBox ToUnits(const MapRect& rect) const { return {ToUnits(rect.min), ToUnits(rect.max)}; }
};

}  // namespace plotvista
