#include <cmath>

#include "base/angles.h"
#include "core/geodesy/projections/latitudes.h"
#include "core/geodesy/projections/projection.h"

namespace plotvista {
namespace {

/// The radius of the arc that a parallel becomes, metres.
double ParallelRadius(double latitude, const Ellipsoid& ellipsoid) {
  return ellipsoid.PrimeVerticalRadius(latitude) / std::tan(latitude);
}

/// Newton's method of Snyder's equation 18-21, for a point given in semi-major axes from the equator.
double SolveLatitude(double x, double A, const Ellipsoid& ellipsoid) {
  constexpr int kMaxPasses = 50;
  constexpr double kLastStep = 2.424e-8;
  const double a = ellipsoid.semiMajorAxis;
  const double B = x * x + A * A;
  double latitude = A;
  for (int pass = 0; pass < kMaxPasses; ++pass) {
    const double C = a / ParallelRadius(latitude, ellipsoid);
    const double M = MeridianArc(latitude, ellipsoid) / a;
    const double rate = MeridianArcRate(latitude, ellipsoid) / a;
    const double sine2 = std::sin(2 * latitude);
    const double step = (A * (C * M + 1) - M - (M * M + B) * C / 2) /
                        (ellipsoid.EccentricitySquared() * sine2 * (M * M + B - 2 * A * M) / (4 * C) +
                         (A - M) * (C * rate - 2 / sine2) - rate);
    latitude -= step;
    if (std::abs(step) <= kLastStep) return latitude;
  }
  return NAN;
}

}  // namespace

GridPoint Polyconic::Forward(LatLon position, const Ellipsoid& ellipsoid) const {
  constexpr double kOnEquator = 1e-12;
  const double eastward = WrapToPi(position.longitude - origin.longitude);
  const double arc = MeridianArc(position.latitude, ellipsoid) - MeridianArc(origin.latitude, ellipsoid);
  if (std::abs(position.latitude) < kOnEquator) return {scale * ellipsoid.semiMajorAxis * eastward, scale * arc};
  const double radius = ParallelRadius(position.latitude, ellipsoid);
  const double E = eastward * std::sin(position.latitude);
  return {scale * radius * std::sin(E), scale * (arc + 2 * radius * Squared(std::sin(E / 2)))};
}

LatLon Polyconic::Inverse(GridPoint point, const Ellipsoid& ellipsoid) const {
  constexpr double kOnEquatorMetres = 1e-7;
  const double a = ellipsoid.semiMajorAxis;
  const double x = point.easting / scale;
  const double fromEquator = point.northing / scale + MeridianArc(origin.latitude, ellipsoid);
  if (std::abs(fromEquator) < kOnEquatorMetres) return {0, origin.longitude + x / a};
  const double latitude = SolveLatitude(x / a, fromEquator / a, ellipsoid);
  return {latitude, origin.longitude + std::asin(x / ParallelRadius(latitude, ellipsoid)) / std::sin(latitude)};
}

}  // namespace plotvista
