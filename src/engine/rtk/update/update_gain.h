#pragma once

#include "engine/common/numeric/packed_sym_matrix.h"
#include "engine/rtk/filter/rtk_filter.h"

namespace plotvista::engine {

/// What one Kalman step needs of a block's rows H, residuals v and variances R, where S = H P H' + R.
class UpdateGain {
 public:
  /// The block's layout is that of `covariance`.
  UpdateGain(StackAllocator& allocator, const PackedSymMatrix& covariance, const MeasurementBlock& block);

  /// False when S is singular; nothing else may then be used.
  bool Ok() const { return ok_; }
  /// v' inverse(S) v, for the rows that are left.
  double ChiSquare(const DesignRows& rows) const;
  /// By how much `ChiSquare` would fall without this row.
  double ShareOf(int row) const { return Square(normalized_[row]) / innovationMatrix_(row, row); }
  /// Becomes the gain of the other rows, without a new inversion.
  void RemoveRow(int row);

  /// The change of the states, K v.
  void ComputeCorrection(std::span<double> correction) const;
  /// P <- P - K H P
  void UpdateCovariance(PackedSymMatrix& covariance) const;
  /// P <- (K H - I) P (K H - I)' + K R K': much slower, but it stays positive whatever the rounding.
  void UpdateCovarianceJoseph(PackedSymMatrix& covariance, const MeasurementBlock& block) const;

 private:
  /// K' = inverse(S) H P, into a matrix of zeros that is shaped like H.
  void ComputeTransposedGain(Matrix& gain) const;

  StackAllocator& allocator_;
  Matrix hp_;
  PackedSymMatrix innovationMatrix_;  ///< S, inverted by the constructor.
  DoubleVector normalized_;           ///< inverse(S) v
  bool ok_ = true;
};

/// Corrects the filter by the block's observations, and the residuals of all blocks of that epoch with it.
void applyUpdate(RtkFilter& filter, const MeasurementBlock& block, const UpdateGain& gain);

}  // namespace plotvista::engine
