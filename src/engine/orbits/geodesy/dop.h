#pragma once

#include <span>

#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

/// Dilution of precision.
struct Dop {
  /// The PDOP of a geometry that gives no position.
  static constexpr double kUnusable = 99.99;

  double position = 0;  ///< PDOP
  double time = 0;      ///< TDOP
  Matrix3 local;        ///< The position's covariance factors along the local axes: the squares of the DOPs.
};

/// For unit vectors between the receiver and its satellites, all pointing the same way, and the receiver's `LocalAxes`.
/// A geometry that is singular or worse than `Dop::kUnusable` gives that PDOP, spread evenly over the three axes.
Dop ComputeDop(std::span<const Vector3> linesOfSight, const Matrix3& localAxes);

}  // namespace plotvista::engine
