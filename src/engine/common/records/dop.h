#pragma once

#include <cmath>

#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

/// Dilution of precision.
struct Dop {
  /// The PDOP of a geometry that gives no position.
  static constexpr double kUnusable = 99.99;

  double position = 0;  ///< PDOP
  double time = 0;      ///< TDOP
  Matrix3 local;        ///< The position's covariance factors along north, east and up: the squares of the DOPs.

  double Horizontal() const { return std::sqrt(local(0, 0) + local(1, 1)); }
  double Vertical() const { return std::sqrt(local(2, 2)); }
};

}  // namespace plotvista::engine
