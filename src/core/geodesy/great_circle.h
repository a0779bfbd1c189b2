#pragma once

#include "core/geodesy/position.h"

namespace plotvista {

/// The sphere of all navigation: its distances are up to 0.6 % off the ellipsoid's geodesic.
inline constexpr double kMeanEarthRadius = 6371000;

/// A great circle between two points. Courses are true, in radians within [0, 2 pi).
struct RouteLeg {
  float length = 0;         ///< Metres
  float initialCourse = 0;  ///< At the start, towards the end
  float reverseCourse = 0;  ///< At the end, back towards the start

  bool operator==(const RouteLeg&) const = default;
};

/// Between equal points the initial course is pi and the reverse course 0.
RouteLeg ComputeDistanceBearing(LatLon from, LatLon to);

/// Metres, for code that runs on every track point. Flat below 10 degrees of latitude and longitude; sines and cosines
/// are those of the nearest whole degree, so an east-west step at 60 degrees can be 1.5 % off.
float ComputeDistanceFast(LatLon from, LatLon to);

/// Where the great circle that leaves `from` on `bearing` (true, radians) is after `distance` metres.
LatLon ProjectPosition(LatLon from, double distance, double bearing);

/// The same direction as a float within [0, 2 pi): narrowing alone can round up to a full turn.
float ToBearing(double radians);

/// From `a` at t = 0 to `b` at t = 1, the shorter way round. Radians within [-pi, pi].
double InterpolateAngle(double a, double b, double t);

}  // namespace plotvista
