#pragma once

#include <span>

#include "engine/common/numeric/vector3.h"
#include "engine/common/records/dop.h"

namespace plotvista::engine {

/// For unit vectors between the receiver and its satellites, all pointing the same way, and the receiver's local axes.
/// A geometry that is singular or worse than `Dop::kUnusable` gives that PDOP, spread evenly over the three axes.
Dop ComputeDop(std::span<const Vector3> linesOfSight, const Matrix3& localAxes);

}  // namespace plotvista::engine
