#pragma once

#include <array>

#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

/// Each state of the position filter has four elements: ECEF X, Y, Z and the receiver's clock, in metres.
inline constexpr int kKfpStates = 4;
inline constexpr int kKfpClock = 3;

using KfpVector = std::array<double, kKfpStates>;
using KfpMatrix = std::array<KfpVector, kKfpStates>;

constexpr Vector3 SpatialPart(const KfpVector& v) { return {v[0], v[1], v[2]}; }
constexpr Matrix3 SpatialPart(const KfpMatrix& m) {
  return Matrix3::FromRows(SpatialPart(m[0]), SpatialPart(m[1]), SpatialPart(m[2]));
}
constexpr KfpVector WithClock(const Vector3& v, double clock) { return {v.x, v.y, v.z, clock}; }
constexpr KfpMatrix WithClock(const Matrix3& m, double clock) {
  return {WithClock(m.rows[0], 0), WithClock(m.rows[1], 0), WithClock(m.rows[2], 0), {0, 0, 0, clock}};
}

KfpVector Scaled(KfpVector v, double factor);
KfpMatrix Scaled(KfpMatrix m, double factor);
KfpVector Product(const KfpMatrix& m, const KfpVector& v);
void Add(KfpMatrix& target, const KfpMatrix& m);
/// The covariance of `transform * v`, given that of `v`.
KfpMatrix TransformCovariance(const KfpMatrix& transform, const KfpMatrix& covariance);

/// A state with its covariance.
struct KfpEstimate {
  KfpVector value{};
  KfpMatrix covariance{};
};

}  // namespace plotvista::engine
