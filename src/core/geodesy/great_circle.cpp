#include "core/geodesy/great_circle.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "core/geodesy/degree_tables.h"

namespace plotvista {
namespace {

double Haversine(double angle) { return std::pow(std::sin(angle / 2), 2); }

double InitialCourse(LatLon from, LatLon to) {
  const double eastward = WrapToPi(to.longitude - from.longitude);
  // Written with differences, so that points millimetres apart keep their precision.
  const double north =
      std::sin(to.latitude - from.latitude) + 2 * std::sin(from.latitude) * std::cos(to.latitude) * Haversine(eastward);
  return std::atan2(std::sin(eastward) * std::cos(to.latitude), north);
}

}  // namespace

RouteLeg ComputeDistanceBearing(LatLon from, LatLon to) {
  const double haversine =
      Haversine(to.latitude - from.latitude) +
      std::cos(from.latitude) * std::cos(to.latitude) * Haversine(WrapToPi(to.longitude - from.longitude));
  if (haversine == 0) return {0, ToBearing(kPi), 0};
  const double angle = 2 * std::asin(std::sqrt(std::clamp(haversine, 0.0, 1.0)));
  return {static_cast<float>(angle * kMeanEarthRadius), ToBearing(InitialCourse(from, to)),
          ToBearing(InitialCourse(to, from))};
}

float ComputeDistanceFast(LatLon from, LatLon to) {
  constexpr double kFlatLimit = ToRadians(10);

  const double northward = std::abs(to.latitude - from.latitude);
  const double eastward = std::abs(WrapToPi(to.longitude - from.longitude));
  const SinCos<double> start = SinCosByDegree(from.latitude);
  if (northward < kFlatLimit && eastward < kFlatLimit) {
    return static_cast<float>(std::hypot(northward, start.cosine * eastward) * kMeanEarthRadius);
  }
  const SinCos<double> end = SinCosByDegree(to.latitude);
  const double cosine = start.sine * end.sine + start.cosine * end.cosine * SinCosByDegree(eastward).cosine;
  return static_cast<float>(std::acos(std::clamp(cosine, -1.0, 1.0)) * kMeanEarthRadius);
}

LatLon ProjectPosition(LatLon from, double distance, double bearing) {
  const double angle = distance / kMeanEarthRadius;
  const double sine = std::sin(from.latitude);
  const double cosine = std::cos(from.latitude);
  const double endSine = std::clamp(sine * std::cos(angle) + cosine * std::sin(angle) * std::cos(bearing), -1.0, 1.0);
  const double eastward = std::atan2(std::sin(bearing) * std::sin(angle) * cosine, std::cos(angle) - sine * endSine);
  return {std::asin(endSine), WrapToPi(from.longitude + eastward)};
}

float ToBearing(double radians) {
  const float bearing = static_cast<float>(WrapToTwoPi(radians));
  return bearing >= kTwoPi ? 0 : bearing + 0.0f;  // The sum turns -0 into 0.
}

double InterpolateAngle(double a, double b, double t) {
  if (std::abs(a - b) <= kPi) return a - (a - b) * t;
  (a < b ? a : b) += kTwoPi;
  return WrapToPi(a - (a - b) * t);
}

}  // namespace plotvista
