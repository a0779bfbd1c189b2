#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "mapview/geometry/clipping.h"

// The geometry of segments that carry labels, in pixels. It works for any 32-bit coordinates.

namespace plotvista {

/// Into the box of which `diagonal` joins two corners.
Point ClampToBox(Segment diagonal, Point point);

/// A point of the segment near `point`: midway between its horizontal and its vertical projection.
Point PullOntoSegment(Segment segment, Point point);

double PointSegmentDistanceSquared(Point point, Segment segment);

/// Whether the segments cross, or an end of one is nearer to the other than the root of `distanceSquared`.
bool SegmentsConflict(Segment a, Segment b, double distanceSquared);

/// About its midpoint.
Segment ScaleSegment(Segment segment, double factor);

/// A straight segment that follows the polyline on both sides of point `start` within the root of `toleranceSquared`.
/// Nothing when `start` is the last point.
std::optional<Segment> FitLabelSegment(std::span<const Point> points, std::size_t start, double toleranceSquared);

/// The left end first, or the upper end of a vertical segment; then moved `shift` pixels to its side.
Segment OrderSegmentForText(Segment segment, int shift = 0);

}  // namespace plotvista
