#include "core/geodesy/degree_tables.h"

#include <array>
#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

SinCos<double> LookUp(int degrees) {
  static const auto sines = [] {
    std::array<double, 91> table{};
    for (int k = 0; k <= 90; ++k) table[k] = std::sin(ToRadians(k));
    table[30] = 0.5;  // The computed value is a hair below, and would truncate to 32767 in fixed point.
    return table;
  }();

  const int turn = (degrees % 360 + 360) % 360;
  const double sine = sines[turn % 90];
  const double cosine = sines[90 - turn % 90];
  switch (turn / 90) {
    case 0: return {sine, cosine};
    case 1: return {cosine, -sine};
    case 2: return {-sine, -cosine};
    default: return {-cosine, sine};
  }
}

}  // namespace

SinCos<double> SinCosByDegree(double radians) {
  if (!std::isfinite(radians)) return LookUp(0);
  const int degrees = static_cast<int>(static_cast<float>(std::fmod(std::abs(ToDegrees(radians)), 360) + 0.5));
  return LookUp(radians < 0 ? -degrees : degrees);
}

SinCos<int> SinCosOfDegree(int degrees) {
  const auto [sine, cosine] = LookUp(degrees);
  return {static_cast<int>(sine * kFixedPointOne), static_cast<int>(cosine * kFixedPointOne)};
}

}  // namespace plotvista
