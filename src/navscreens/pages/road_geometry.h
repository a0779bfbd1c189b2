#pragma once

#include <optional>
#include <vector>

#include "core/store/fix_record.h"
#include "platform/display/geometry.h"

// The way ahead as a road in perspective. Nothing is kept between two drawings, so the road follows every change of
// the route at once.

namespace plotvista {

/// In metres from the unit: x to the right of its course, y behind it.
struct RoadPoint {
  double x = 0;
  double y = 0;

  RoadPoint operator+(RoadPoint other) const { return {x + other.x, y + other.y}; }
  RoadPoint operator-(RoadPoint other) const { return {x - other.x, y - other.y}; }
  RoadPoint operator*(double factor) const { return {x * factor, y * factor}; }
};

/// The corners of one leg.
template <typename Corner>
struct RoadQuad {
  Corner startLeft;
  Corner endLeft;
  Corner startRight;
  Corner endRight;
};

using RoadSegment = RoadQuad<RoadPoint>;

/// `angle` is radians clockwise from straight ahead.
RoadPoint PolarToPlane(double metres, double angle);

/// The legs of the route, the coming legs of the track-back, the go-to, or else a straight road. Unless both the
/// navigation data and the velocity are known, north is ahead and the unit stands 1000 m north of the leg's start.
std::vector<RoadSegment> BuildLegs(const std::optional<NavigationData>& navigation,
                                   const std::optional<VelocityRecord>& velocity);

// These give pixels from the unit's place, with the horizon at y = -80. What lies abeam is drawn to `metresPerPixel`.

/// Nothing for a segment that lies far behind.
std::optional<RoadQuad<Point>> ProjectQuad(const RoadSegment& segment, double metresPerPixel);
/// Nothing for a point that is not ahead.
std::optional<Point> ProjectPointAhead(RoadPoint point, double metresPerPixel);

}  // namespace plotvista
