#include "engine/rtk/update/update_gain.h"

#include <algorithm>

namespace plotvista::engine {
namespace {

int rowCount(const MeasurementBlock& block) { return static_cast<int>(block.rows.size()); }

/// target += scale * (the whole of row `state` of p)
void addCovarianceRow(std::span<double> target, double scale, const PackedSymMatrix& p, int state) {
  AddScaled(target.first(state + 1), scale, p[state]);
  for (int below = state + 1; below < p.Dimension(); ++below) target[below] += scale * p[below][state];
}

void subtractPrediction(MeasurementBlock& block, Doubles states) {
  const int baseline = block.layout.BaselineIndex();
  for (DesignRow& row : block.rows) row.residual -= row.sparseRowDot(states, baseline);
}

void propagateToBlock(const RtkFilter& filter, MeasurementBlock& block, Doubles correction) {
  if (!block.IsOf(filter.lastEpochTime)) return;
  if (block.layout == filter.states.layout) return subtractPrediction(block, correction);

  // A later update has added states since these rows were built.
  DoubleVector translated(filter.allocator, block.layout.Dimension());
  translateStates(filter.states.layout, correction, block.layout, translated);
  subtractPrediction(block, translated);
}

void propagateCorrection(RtkFilter& filter, Doubles correction) {
  for (const Band band : kBands) {
    propagateToBlock(filter, filter.carrierBlocks[band], correction);
    propagateToBlock(filter, filter.codeBlocks[band], correction);
  }
}

}  // namespace

UpdateGain::UpdateGain(StackAllocator& allocator, const PackedSymMatrix& covariance, const MeasurementBlock& block)
    : allocator_(allocator),
      hp_(allocator, rowCount(block), covariance.Dimension()),
      innovationMatrix_(allocator, rowCount(block)),
      normalized_(allocator, rowCount(block)) {
  const int count = rowCount(block);
  if (count == 0) return;

  const int baseline = block.layout.BaselineIndex();
  for (int r = 0; r < count; ++r) {
    block.rows[r].ForEachTerm(
        baseline, [&](int state, double coefficient) { addCovarianceRow(hp_[r], coefficient, covariance, state); });
  }
  innovationMatrix_.AssignKernelProduct(hp_, [&](int r, Doubles v) { return block.rows[r].sparseRowDot(v, baseline); });

  DoubleVector residuals(allocator, count);
  for (int r = 0; r < count; ++r) {
    innovationMatrix_(r, r) += block.rows[r].variance;
    residuals[r] = block.rows[r].residual;
  }
  ok_ = innovationMatrix_.Invert();
  if (ok_) normalized_.AssignSymProduct(innovationMatrix_, residuals);
}

double UpdateGain::ChiSquare(const DesignRows& rows) const {
  double sum = 0;
  for (int r = 0; r < normalized_.size(); ++r) sum += rows[r].residual * normalized_[r];
  return sum;
}

void UpdateGain::RemoveRow(int row) {
  const double fault = normalized_[row] / innovationMatrix_(row, row);
  for (int r = 0; r < normalized_.size(); ++r) normalized_[r] -= fault * innovationMatrix_(r, row);
  normalized_.Erase(row);
  innovationMatrix_.EliminateState(row);
  for (int r = row + 1; r < hp_.Rows(); ++r) std::ranges::copy(hp_[r], hp_[r - 1].begin());
  hp_.ResizeRows(hp_.Rows() - 1);
}

void UpdateGain::ComputeCorrection(std::span<double> correction) const {
  std::ranges::fill(correction, 0.0);
  for (int r = 0; r < hp_.Rows(); ++r) AddScaled(correction, normalized_[r], hp_[r]);
}

void UpdateGain::ComputeTransposedGain(Matrix& gain) const {
  for (int r = 0; r < hp_.Rows(); ++r) {
    for (int k = 0; k < hp_.Rows(); ++k) AddScaled(gain[r], innovationMatrix_(r, k), hp_[k]);
  }
}

void UpdateGain::UpdateCovariance(PackedSymMatrix& covariance) const {
  Matrix gain(allocator_, hp_.Rows(), hp_.Columns());
  ComputeTransposedGain(gain);
  for (int state = 0; state < covariance.Dimension(); ++state) {
    const std::span<double> stored = covariance[state];
    for (int r = 0; r < hp_.Rows(); ++r) AddScaled(stored, -gain(r, state), hp_[r]);
  }
}

void UpdateGain::UpdateCovarianceJoseph(PackedSymMatrix& covariance, const MeasurementBlock& block) const {
  const int dimension = covariance.Dimension();
  Matrix gain(allocator_, hp_.Rows(), dimension);
  ComputeTransposedGain(gain);

  Matrix transform(allocator_, dimension, dimension);
  for (int r = 0; r < gain.Rows(); ++r) {
    block.rows[r].ForEachTerm(block.layout.BaselineIndex(), [&](int state, double coefficient) {
      for (int i = 0; i < dimension; ++i) transform(i, state) += gain(r, i) * coefficient;
    });
  }
  for (int i = 0; i < dimension; ++i) transform(i, i) -= 1;

  Matrix product(allocator_, dimension, dimension);
  product.rightMultiplySymmetric(transform, covariance);
  covariance.AssignOuterProduct(product, transform);
  for (int r = 0; r < gain.Rows(); ++r) covariance.AddOuterProduct(block.rows[r].variance, gain[r]);
}

void applyUpdate(RtkFilter& filter, const MeasurementBlock& block, const UpdateGain& gain) {
  FilterStateSpace& space = filter.states;
  if (filter.tuning.josephUpdate) {
    gain.UpdateCovarianceJoseph(space.covariance, block);
  } else {
    gain.UpdateCovariance(space.covariance);
  }

  DoubleVector correction(filter.allocator, space.stateValues.size());
  gain.ComputeCorrection(correction);
  space.stateValues.Add(correction);
  AddScaled(space.stateCorrections, 1, Doubles(correction).subspan(space.layout.BaselineIndex()));

  filter.lastEpochTime = block.epochTime;
  propagateCorrection(filter, correction);
}

}  // namespace plotvista::engine
