#include <cmath>

#include "base/angles.h"
#include "core/geodesy/projections/latitudes.h"
#include "core/geodesy/projections/projection.h"

namespace plotvista {
namespace {

constexpr const Ellipsoid& kEllipsoid = kBessel1841Ellipsoid;
constexpr LatLon kBern{ToRadians(46 + 57.0 / 60 + 8.66 / 3600), ToRadians(7 + 26.0 / 60 + 22.5 / 3600)};

/// Gauss's conformal sphere at Bern.
struct Sphere {
  double radius;
  double alpha;           ///< Longitude on the sphere for each radian on the ellipsoid
  double centreLatitude;  ///< Bern's on the sphere
  double K;               ///< The sphere's isometric latitude at the ellipsoid's equator
};

double IsometricLatitude(double latitude) { return -std::log(ComputeConformalT(latitude, kEllipsoid)); }

Sphere ProjectionSphere() {
  constexpr double e2 = kEllipsoid.EccentricitySquared();
  const double sine = std::sin(kBern.latitude);
  const double alpha = std::sqrt(1 + e2 / (1 - e2) * std::pow(std::cos(kBern.latitude), 4));
  return {kEllipsoid.SemiMinorAxis() / (1 - e2 * sine * sine), alpha, std::asin(sine / alpha),
          std::atanh(sine / alpha) - alpha * IsometricLatitude(kBern.latitude)};
}

/// Tilts the sphere about its east-west axis, so that latitude `angle` of the central meridian comes to the equator.
LatLon Tilt(LatLon point, double angle) {
  const double x = std::cos(point.latitude) * std::cos(point.longitude);
  const double y = std::cos(point.latitude) * std::sin(point.longitude);
  const double z = std::sin(point.latitude);
  return {ClampedAsin(std::cos(angle) * z - std::sin(angle) * x),
          std::atan2(y, std::sin(angle) * z + std::cos(angle) * x)};
}

}  // namespace

GridPoint SwissGrid::Forward(LatLon position) {
  const Sphere sphere = ProjectionSphere();
  const LatLon onSphere{std::atan(std::sinh(sphere.alpha * IsometricLatitude(position.latitude) + sphere.K)),
                        sphere.alpha * WrapToPi(position.longitude - kBern.longitude)};
  const LatLon tilted = Tilt(onSphere, sphere.centreLatitude);
  return {sphere.radius * tilted.longitude, sphere.radius * std::atanh(std::sin(tilted.latitude))};
}

LatLon SwissGrid::Inverse(GridPoint point) {
  const Sphere sphere = ProjectionSphere();
  const LatLon tilted{std::atan(std::sinh(point.northing / sphere.radius)), point.easting / sphere.radius};
  const LatLon onSphere = Tilt(tilted, -sphere.centreLatitude);
  const double isometric = (std::atanh(std::sin(onSphere.latitude)) - sphere.K) / sphere.alpha;
  return {LatitudeFromConformalT(std::exp(-isometric), kEllipsoid),
          kBern.longitude + onSphere.longitude / sphere.alpha};
}

}  // namespace plotvista
