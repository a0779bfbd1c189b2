#include <cmath>

#include "base/angles.h"
#include "core/geodesy/projections/latitudes.h"
#include "core/geodesy/projections/projection.h"

namespace plotvista {
namespace {

bool IsPolar(double latitude) { return std::abs(latitude) >= 1.569; }

double PoleSign(const Stereographic& projection) { return projection.origin.latitude > 0 ? 1 : -1; }

/// Metres from the pole to the equator on the map.
double PolarEquatorRadius(const Stereographic& projection, const Ellipsoid& ellipsoid) {
  if (projection.trueScaleLatitude && !IsPolar(*projection.trueScaleLatitude)) {
    const double parallel = PoleSign(projection) * *projection.trueScaleLatitude;
    return ellipsoid.semiMajorAxis * ComputeParallelFactor(parallel, ellipsoid) /
           ComputeConformalT(parallel, ellipsoid);
  }
  const double e = std::sqrt(ellipsoid.EccentricitySquared());
  return 2 * ellipsoid.semiMajorAxis * projection.scale / std::sqrt(std::pow(1 + e, 1 + e) * std::pow(1 - e, 1 - e));
}

/// Of the conformal sphere that has the projection's scale at the origin.
double SphereDiameter(const Stereographic& projection, const Ellipsoid& ellipsoid) {
  const double latitude = projection.origin.latitude;
  return 2 * ellipsoid.semiMajorAxis * projection.scale * ComputeParallelFactor(latitude, ellipsoid) /
         std::cos(ConformalLatitude(latitude, ellipsoid));
}

}  // namespace

GridPoint Stereographic::Forward(LatLon position, const Ellipsoid& ellipsoid) const {
  const double eastward = position.longitude - origin.longitude;
  if (IsPolar(origin.latitude)) {
    const double sign = PoleSign(*this);
    const double rho = PolarEquatorRadius(*this, ellipsoid) * ComputeConformalT(sign * position.latitude, ellipsoid);
    return {-sign * rho * std::sin(eastward), rho * std::cos(eastward)};
  }
  const double chi = ConformalLatitude(position.latitude, ellipsoid);
  const double chi0 = ConformalLatitude(origin.latitude, ellipsoid);
  const double alongMeridian = std::cos(chi) * std::cos(eastward);
  const double A =
      SphereDiameter(*this, ellipsoid) / (1 + std::sin(chi0) * std::sin(chi) + std::cos(chi0) * alongMeridian);
  return {A * std::cos(chi) * std::sin(eastward),
          A * (std::cos(chi0) * std::sin(chi) - std::sin(chi0) * alongMeridian)};
}

LatLon Stereographic::Inverse(GridPoint point, const Ellipsoid& ellipsoid) const {
  const double rho = std::hypot(point.easting, point.northing);
  if (rho == 0) return origin;
  if (IsPolar(origin.latitude)) {
    const double sign = PoleSign(*this);
    return {sign * LatitudeFromConformalT(rho / PolarEquatorRadius(*this, ellipsoid), ellipsoid),
            origin.longitude + std::atan2(-sign * point.easting, point.northing)};
  }
  const double chi0 = ConformalLatitude(origin.latitude, ellipsoid);
  const double c = 2 * std::atan(rho / SphereDiameter(*this, ellipsoid));
  const double north = point.northing * std::sin(c) / rho;
  const double east = point.easting * std::sin(c) / rho;
  return {LatitudeFromConformal(ClampedAsin(std::cos(c) * std::sin(chi0) + north * std::cos(chi0)), ellipsoid),
          origin.longitude + std::atan2(east, std::cos(c) * std::cos(chi0) - north * std::sin(chi0))};
}

}  // namespace plotvista
