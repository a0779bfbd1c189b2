#include <cmath>

#include "base/angles.h"
#include "core/geodesy/projections/latitudes.h"
#include "core/geodesy/projections/projection.h"

namespace plotvista {
namespace {

double SecondEccentricitySquared(const Ellipsoid& ellipsoid) {
  return ellipsoid.EccentricitySquared() / (1 - ellipsoid.EccentricitySquared());
}

LatLon SolveSeries(const TransverseMercator& grid, GridPoint point, const Ellipsoid& ellipsoid) {
  const double footpoint =
      FootpointLatitude(point.northing / grid.scale + MeridianArc(grid.origin.latitude, ellipsoid), ellipsoid);
  const double ep2 = SecondEccentricitySquared(ellipsoid);
  const double tangent = std::tan(footpoint);
  const double T = Squared(tangent);
  const double C = ep2 * Squared(std::cos(footpoint));
  const double D = point.easting / (ellipsoid.PrimeVerticalRadius(footpoint) * grid.scale);
  const double bend = D * D / 2 - (5 + 3 * T + 10 * C - 4 * C * C - 9 * ep2) * std::pow(D, 4) / 24 +
                      (61 + 90 * T + 298 * C + 45 * T * T - 252 * ep2 - 3 * C * C) * std::pow(D, 6) / 720;
  const double across = D - (1 + 2 * T + C) * std::pow(D, 3) / 6 +
                        (5 - 2 * C + 28 * T - 3 * C * C + 8 * ep2 + 24 * T * T) * std::pow(D, 5) / 120;
  // 1 + C is the ratio of the two radii of curvature.
  return {footpoint - (1 + C) * tangent * bend, grid.origin.longitude + across / std::cos(footpoint)};
}

}  // namespace

GridPoint TransverseMercator::Forward(LatLon position, const Ellipsoid& ellipsoid) const {
  const double eastward = WrapToPi(position.longitude - origin.longitude);
  // On the far side of the earth the series folds back, and can land inside a grid's window.
  if (std::abs(eastward) > kHalfPi) return {NAN, NAN};

  const double ep2 = SecondEccentricitySquared(ellipsoid);
  const double tangent = std::tan(position.latitude);
  const double N = ellipsoid.PrimeVerticalRadius(position.latitude);
  const double T = Squared(tangent);
  const double C = ep2 * Squared(std::cos(position.latitude));
  const double A = eastward * std::cos(position.latitude);
  const double across =
      A + (1 - T + C) * std::pow(A, 3) / 6 + (5 - 18 * T + T * T + 72 * C - 58 * ep2) * std::pow(A, 5) / 120;
  const double bend = A * A / 2 + (5 - T + 9 * C + 4 * C * C) * std::pow(A, 4) / 24 +
                      (61 - 58 * T + T * T + 600 * C - 330 * ep2) * std::pow(A, 6) / 720;
  const double arc = MeridianArc(position.latitude, ellipsoid) - MeridianArc(origin.latitude, ellipsoid);
  return {scale * N * across, scale * (arc + N * tangent * bend)};
}

/// The series alone is 0.4 m off at 8 degrees from the central meridian, so it aims again by what it missed.
LatLon TransverseMercator::Inverse(GridPoint point, const Ellipsoid& ellipsoid) const {
  constexpr double kExact = 1e-5;  // Metres
  LatLon nearest = SolveSeries(*this, point, ellipsoid);
  double least = INFINITY;
  for (GridPoint aim = point; least > kExact;) {
    const LatLon position = SolveSeries(*this, aim, ellipsoid);
    const GridPoint reached = Forward(position, ellipsoid);
    const GridPoint missed{point.easting - reached.easting, point.northing - reached.northing};
    const double distance = std::hypot(missed.easting, missed.northing);
    if (!(distance < least)) break;  // As it does very far from the meridian.
    least = distance;
    nearest = position;
    aim = {aim.easting + missed.easting, aim.northing + missed.northing};
  }
  return nearest;
}

}  // namespace plotvista
