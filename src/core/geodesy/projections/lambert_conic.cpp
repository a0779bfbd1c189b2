#include <cmath>

#include "base/angles.h"
#include "core/geodesy/projections/latitudes.h"
#include "core/geodesy/projections/projection.h"

namespace plotvista {
namespace {

struct Cone {
  double n;              ///< The cone constant; negative when the apex is in the south
  double equatorRadius;  ///< Metres from the apex, with the sign of n
  double originRadius;
};

Cone ConeOf(const LambertConformalConic& projection, const Ellipsoid& ellipsoid) {
  constexpr double kSameParallel = 1e-9;
  const double t1 = ComputeConformalT(projection.firstParallel, ellipsoid);
  const double m1 = ComputeParallelFactor(projection.firstParallel, ellipsoid);
  const double n = std::abs(projection.firstParallel - projection.secondParallel) < kSameParallel
                       ? std::sin(projection.firstParallel)
                       : std::log(m1 / ComputeParallelFactor(projection.secondParallel, ellipsoid)) /
                             std::log(t1 / ComputeConformalT(projection.secondParallel, ellipsoid));
  const double radius = ellipsoid.semiMajorAxis * projection.scale * m1 / (n * std::pow(t1, n));
  return {n, radius, radius * std::pow(ComputeConformalT(projection.origin.latitude, ellipsoid), n)};
}

}  // namespace

GridPoint LambertConformalConic::Forward(LatLon position, const Ellipsoid& ellipsoid) const {
  const Cone cone = ConeOf(*this, ellipsoid);
  const double theta = cone.n * WrapToPi(position.longitude - origin.longitude);
  const double rho = cone.equatorRadius * std::pow(ComputeConformalT(position.latitude, ellipsoid), cone.n);
  return {rho * std::sin(theta), cone.originRadius - rho * std::cos(theta)};
}

LatLon LambertConformalConic::Inverse(GridPoint point, const Ellipsoid& ellipsoid) const {
  const Cone cone = ConeOf(*this, ellipsoid);
  const double sign = cone.n < 0 ? -1 : 1;
  const double belowApex = cone.originRadius - point.northing;
  const double theta = std::atan2(sign * point.easting, sign * belowApex);
  const double rho = sign * std::hypot(point.easting, belowApex);
  return {LatitudeFromConformalT(std::pow(rho / cone.equatorRadius, 1 / cone.n), ellipsoid),
          origin.longitude + theta / cone.n};
}

}  // namespace plotvista
