#pragma once

#include <cmath>
#include <numbers>

namespace plotvista {

inline constexpr double kPi = std::numbers::pi;
inline constexpr double kTwoPi = 2 * kPi;
inline constexpr double kHalfPi = kPi / 2;

constexpr double ToRadians(double degrees) { return degrees * (kPi / 180); }
constexpr double ToDegrees(double radians) { return radians * (180 / kPi); }

/// The same direction within [-pi, pi].
inline double WrapToPi(double radians) { return std::remainder(radians, kTwoPi); }

/// The same direction within [0, 2 pi).
inline double WrapToTwoPi(double radians) {
  const double rest = std::fmod(radians, kTwoPi);
  if (rest >= 0) return rest;
  return rest + kTwoPi < kTwoPi ? rest + kTwoPi : 0;  // A tiny negative angle would round up to a full turn.
}

}  // namespace plotvista
