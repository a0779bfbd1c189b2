#include "core/geodesy/mercator.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

std::int32_t ToUnits(double radians) {
  const double units = radians * kMercatorUnitsPerRadian;
  return std::abs(units) <= INT32_MAX ? static_cast<std::int32_t>(units) : 0;
}

}  // namespace

MercatorPoint PositionToMercator(LatLon position) {
  constexpr float kLatitudeLimit = 1.553343f;
  const double latitude = std::clamp(static_cast<float>(position.latitude), -kLatitudeLimit, kLatitudeLimit);
  return {ToUnits(static_cast<float>(position.longitude)), ToUnits(std::log(std::tan(latitude / 2 + kPi / 4)))};
}

LatLon MercatorToPosition(MercatorPoint point) {
  return {kHalfPi - 2 * std::atan(std::exp(-(point.y / kMercatorUnitsPerRadian))), point.x / kMercatorUnitsPerRadian};
}

double WrapMercatorX(double difference) { return std::remainder(difference, kTwoPi * kMercatorUnitsPerRadian); }

}  // namespace plotvista
