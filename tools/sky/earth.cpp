#include "tools/sky/earth.h"

#include "base/angles.h"

namespace plotvista::sky {
namespace {

constexpr double kSemiMajorAxis = 6378137;
constexpr double kFlattening = 1 / 298.257223563;
constexpr double kEccentricitySquared = kFlattening * (2 - kFlattening);

double PrimeVerticalRadius(double sinLatitude) {
  return kSemiMajorAxis / std::sqrt(1 - kEccentricitySquared * sinLatitude * sinLatitude);
}

}  // namespace

Ecef ToEcef(const Geodetic& place) {
  const double sinLatitude = std::sin(place.latitude);
  const double radius = PrimeVerticalRadius(sinLatitude);
  const double fromAxis = (radius + place.height) * std::cos(place.latitude);
  return {fromAxis * std::cos(place.longitude), fromAxis * std::sin(place.longitude),
          (radius * (1 - kEccentricitySquared) + place.height) * sinLatitude};
}

Ecef PlaceAt(double latitude, double longitude, double height) {
  return ToEcef({ToRadians(latitude), ToRadians(longitude), height});
}

Geodetic ToGeodetic(Ecef position) {
  constexpr int kRounds = 6;  // Each gains a factor of 150.
  const double fromAxis = std::hypot(position.x, position.y);
  double latitude = std::atan2(position.z, fromAxis * (1 - kEccentricitySquared));
  for (int round = 0; round < kRounds; ++round) {
    const double sine = std::sin(latitude);
    latitude = std::atan2(position.z + kEccentricitySquared * PrimeVerticalRadius(sine) * sine, fromAxis);
  }
  const double sine = std::sin(latitude);
  const double height =
      fromAxis * std::cos(latitude) + position.z * sine - kSemiMajorAxis * kSemiMajorAxis / PrimeVerticalRadius(sine);
  return {latitude, std::atan2(position.y, position.x), height};
}

Horizon::Horizon(Ecef origin) : origin_(origin), place_(ToGeodetic(origin)) {
  const double sinLatitude = std::sin(place_.latitude);
  const double cosLatitude = std::cos(place_.latitude);
  const double sinLongitude = std::sin(place_.longitude);
  const double cosLongitude = std::cos(place_.longitude);
  east_ = {-sinLongitude, cosLongitude, 0};
  north_ = {-sinLatitude * cosLongitude, -sinLatitude * sinLongitude, cosLatitude};
  up_ = {cosLatitude * cosLongitude, cosLatitude * sinLongitude, sinLatitude};
}

LookAngles Horizon::LookAt(Ecef target) const {
  const Enu line = ToLocal(target - origin_);
  return {std::atan2(line.up, std::hypot(line.east, line.north)), WrapToTwoPi(std::atan2(line.east, line.north))};
}

}  // namespace plotvista::sky
