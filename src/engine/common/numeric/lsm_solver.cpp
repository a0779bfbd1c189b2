#include "engine/common/numeric/lsm_solver.h"

#include <cmath>

#include "engine/common/numeric/packed_sym_matrix.h"

namespace plotvista::engine {

LsmSolver::LsmSolver(int parameterCount) : parameterCount_(parameterCount) {
  assert(parameterCount >= 1 && parameterCount <= kMaxParameters);
}

int LsmSolver::AddObservation(const Parameters& row, double value, double weight) {
  Observation weighted{{}, value * weight};
  for (int i = 0; i < parameterCount_; ++i) weighted.row[i] = row[i] * weight;
  observations_.push_back(weighted);
  return Count();
}

LsmSolver LsmSolver::Without(int observation) const {
  LsmSolver rest = *this;
  rest.observations_.erase(&rest.observations_[observation]);
  return rest;
}

std::optional<LsmSolver::Fit> LsmSolver::Solve() const {
  if (Count() < parameterCount_) return std::nullopt;  // Rounding could hide this from the pivot test.

  Arena<PackedSymMatrix::StorageFor(kMaxParameters)> arena;
  PackedSymMatrix normal(arena, parameterCount_);
  Parameters rightHandSide{};
  for (const Observation& observation : observations_) {
    normal.AddOuterProduct(1, observation.row);
    AddScaled(rightHandSide, observation.value, observation.row);
  }
  if (!normal.Invert()) return std::nullopt;

  Fit fit;
  for (int i = 0; i < parameterCount_; ++i) fit.solution[i] = normal.RowDot(i, rightHandSide);
  for (int k = 0; k < Count(); ++k) {
    const double residual = std::abs(observations_[k].value - Dot(observations_[k].row, fit.solution));
    if (residual > fit.largestResidual) {
      fit.worstObservation = k;
      fit.largestResidual = residual;
    }
  }
  return fit;
}

}  // namespace plotvista::engine
