#include "engine/orbits/geodesy/coordinates.h"

#include <cmath>

#include "base/angles.h"
#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

constexpr double kEccentricitySquared = kWgs84Flattening * (2 - kWgs84Flattening);
constexpr int kMaxPasses = 10;
constexpr double kConvergedStep = 0.01;  // m; each pass gains two more digits

double PrimeVerticalRadius(double sinLatitude) {
  return kWgs84SemiMajorAxis / std::sqrt(1 - kEccentricitySquared * Square(sinLatitude));
}

}  // namespace

Llh EcefToLlh(const Vector3& ecef) {
  const double fromAxis = std::sqrt(Square(ecef.x) + Square(ecef.y));
  Llh llh{std::atan2(ecef.z, fromAxis), std::atan2(ecef.y, ecef.x), Norm(ecef) - kWgs84SemiMajorAxis};
  for (int pass = 0; pass < kMaxPasses; ++pass) {
    const double sine = std::sin(llh.latitude);
    const double cosine = std::cos(llh.latitude);
    const double n = PrimeVerticalRadius(sine);
    const double radius = n + llh.height;
    if (radius <= 0) break;

    const double outwardMiss = fromAxis - radius * cosine;
    const double axialMiss = ecef.z - (n * (1 - kEccentricitySquared) + llh.height) * sine;
    const double latitudeStep = (axialMiss * cosine - outwardMiss * sine) / radius;
    const double heightStep = axialMiss * sine + outwardMiss * cosine;
    llh.latitude += latitudeStep;
    llh.height += heightStep;
    if (Square(heightStep) + Square(latitudeStep * kWgs84SemiMajorAxis) < Square(kConvergedStep)) break;
  }
  return llh;
}

bool IsNearEarth(const Vector3& ecef) {
  const double radius = Norm(ecef);
  return radius > kWgs84SemiMajorAxis / 2 && radius < 2 * kWgs84SemiMajorAxis;
}

Vector3 LlhToEcef(const Llh& position) {
  const double sine = std::sin(position.latitude);
  const double n = PrimeVerticalRadius(sine);
  const double fromAxis = (n + position.height) * std::cos(position.latitude);
  return {fromAxis * std::cos(position.longitude), fromAxis * std::sin(position.longitude),
          (n * (1 - kEccentricitySquared) + position.height) * sine};
}

Matrix3 ComputeRotation(double latitude, double longitude) {
  const double sinLatitude = std::sin(latitude);
  const double cosLatitude = std::cos(latitude);
  const double sinLongitude = std::sin(longitude);
  const double cosLongitude = std::cos(longitude);
  const Vector3 north{-cosLongitude * sinLatitude, -sinLongitude * sinLatitude, cosLatitude};
  const Vector3 east{-sinLongitude, cosLongitude, 0};
  const Vector3 up{cosLongitude * cosLatitude, sinLongitude * cosLatitude, sinLatitude};
  return Matrix3::FromColumns(north, east, up);
}

void LocalFrame::SetOrigin(const Vector3& ecef) {
  origin = ecef;
  position = EcefToLlh(ecef);
  rotation = ComputeRotation(position.latitude, position.longitude);
  valid = true;
}

AzimuthElevation computeAzimuthElevation(const Matrix3& localAxes, const Vector3& receiver, const Vector3& satellite) {
  const auto [north, east, up] = localAxes.Transposed() * (satellite - receiver);
  return {WrapToTwoPi(std::atan2(east, north)), std::atan2(up, std::sqrt(Square(east) + Square(north)))};
}

double SagnacTerm(const Vector3& satellite, const Vector3& receiver) {
  return Cross(satellite, receiver).z * (kEarthRotationRate / kSpeedOfLight);
}

}  // namespace plotvista::engine
