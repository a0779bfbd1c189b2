#include "engine/orbits/geodesy/dop.h"

#include <array>
#include <cmath>

#include "engine/common/numeric/packed_sym_matrix.h"

namespace plotvista::engine {
namespace {

constexpr int kUnknowns = 4;
constexpr int kClock = 3;

Dop UnusableDop() {
  constexpr double kFactor = Dop::kUnusable * Dop::kUnusable / 3;
  return {Dop::kUnusable, std::sqrt(kFactor), Matrix3::Identity() * kFactor};
}

bool HasPositiveDiagonal(const PackedSymMatrix& matrix) {
  for (int i = 0; i < matrix.Dimension(); ++i) {
    if (!(matrix(i, i) > 0)) return false;
  }
  return true;
}

}  // namespace

Dop ComputeDop(std::span<const Vector3> linesOfSight, const Matrix3& localAxes) {
  Arena<2 * PackedSymMatrix::StorageFor(kUnknowns)> arena;
  PackedSymMatrix factors(arena, kUnknowns);
  for (const Vector3& line : linesOfSight) factors.AddOuterProduct(1, std::array{line.x, line.y, line.z, 1.0});
  if (!factors.Invert() || !HasPositiveDiagonal(factors)) return UnusableDop();

  const Matrix3 positionFactors = factors.Block3(0);
  const double pdop = std::sqrt(positionFactors.Trace());
  if (pdop > Dop::kUnusable) return UnusableDop();
  return {pdop, std::sqrt(factors(kClock, kClock)), TransformCovariance(localAxes.Transposed(), positionFactors)};
}

}  // namespace plotvista::engine
