#include "core/geodesy/ellipsoid.h"

#include <cmath>

namespace plotvista {

double Ellipsoid::PrimeVerticalRadius(double latitude) const {
  const double sine = std::sin(latitude);
  return semiMajorAxis / std::sqrt(1 - EccentricitySquared() * sine * sine);
}

Ecef GeodeticToEcef(const GeodeticPosition& position, const Ellipsoid& ellipsoid) {
  const auto [latitude, longitude] = position.latLon;
  const double radius = ellipsoid.PrimeVerticalRadius(latitude);
  const double fromAxis = (radius + position.height) * std::cos(latitude);
  return {fromAxis * std::cos(longitude), fromAxis * std::sin(longitude),
          (radius * (1 - ellipsoid.EccentricitySquared()) + position.height) * std::sin(latitude)};
}

GeodeticPosition EcefToGeodeticOnEllipsoid(const Ecef& point, const Ellipsoid& ellipsoid) {
  constexpr int kMaxPasses = 10;
  constexpr double kLastStepMetres = 0.01;

  const double fromAxis = std::hypot(point.x, point.y);
  double latitude = std::atan2(point.z, fromAxis);
  double height = std::hypot(fromAxis, point.z) - ellipsoid.semiMajorAxis;
  for (int pass = 0; pass < kMaxPasses; ++pass) {
    const double sine = std::sin(latitude);
    const double cosine = std::cos(latitude);
    const double radius = ellipsoid.PrimeVerticalRadius(latitude);
    const double missOutward = fromAxis - (radius + height) * cosine;
    const double missAlongAxis = point.z - (radius * (1 - ellipsoid.EccentricitySquared()) + height) * sine;
    // The divisor is 0 only at the centre of the earth, which is what an unset position looks like.
    const double latitudeStep =
        radius + height == 0 ? 0 : (missAlongAxis * cosine - missOutward * sine) / (radius + height);
    const double heightStep = missAlongAxis * sine + missOutward * cosine;
    latitude += latitudeStep;
    height += heightStep;
    if (std::hypot(heightStep, latitudeStep * ellipsoid.semiMajorAxis) < kLastStepMetres) break;
  }
  return {{latitude, std::atan2(point.y, point.x)}, static_cast<float>(height)};
}

GeodeticPosition EcefToGeodeticWgs84(const Ecef& point) { return EcefToGeodeticOnEllipsoid(point, kWgs84Ellipsoid); }

GeodeticPosition EcefToGeodetic(const Ecef& point) {
  constexpr double a = kWgs84Ellipsoid.semiMajorAxis;
  constexpr double b = kWgs84Ellipsoid.SemiMinorAxis();
  constexpr double e2 = kWgs84Ellipsoid.EccentricitySquared();

  const double fromAxis = std::hypot(point.x, point.y);
  const double reduced = std::atan2(point.z * a, fromAxis * b);
  const double latitude = std::atan2(point.z + e2 / (1 - e2) * b * std::pow(std::sin(reduced), 3),
                                     std::fmax(0, fromAxis - e2 * a * std::pow(std::cos(reduced), 3)));
  // This form of the height divides by neither sine nor cosine, so it holds at the poles too.
  const double height = fromAxis * std::cos(latitude) + point.z * std::sin(latitude) -
                        a * a / kWgs84Ellipsoid.PrimeVerticalRadius(latitude);
  return {{latitude, std::atan2(point.y, point.x)}, static_cast<float>(height)};
}

}  // namespace plotvista
