#pragma once

#include <optional>
#include <span>

#include "mapstore/vector/map_coordinates.h"

// Lengths on the map are in degrees of latitude. A longitude difference is shortened by the cosine of the latitude
// rounded to whole degrees, which is within 1.5 % of the ellipsoid at 45 degrees and 2 % at 60.

namespace plotvista {

/// The factor for squared x differences near map coordinate `y`: the squared cosine of the whole-degree latitude.
double MetricLatitudeWeight(double y);

constexpr double WeightedDistanceSquared(MapPoint a, MapPoint b, double weight) {
  return weight * (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
}

/// The point between `a` and `b` at the least weighted distance from `point`.
MapPoint NearestOnSegment(MapPoint point, MapPoint a, MapPoint b, double weight);

/// Whether any point between `a` and `b` lies in the rectangle.
bool SegmentMeetsRect(MapPoint a, MapPoint b, const MapRect& rect);

/// The length of the polyline; fills `resampled` with points at equal steps along it, from its first point to its last.
/// Nothing, and nothing is written, unless both hold at least two points.
std::optional<double> PolylineLength(std::span<const MapPoint> points, std::span<MapPoint> resampled);

}  // namespace plotvista
