#include "engine/common/numeric/packed_sym_matrix.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace plotvista::engine {
namespace {

constexpr double kSmallestPivot = 1e-15;

}  // namespace

Matrix3 PackedSymMatrix::Block3(int first) const {
  Matrix3 block;
  for (int r = 0; r < 3; ++r) {
    for (int c = 0; c < 3; ++c) block(r, c) = (*this)(first + r, first + c);
  }
  return block;
}

void PackedSymMatrix::resizePackedSymmetric(int dimension) {
  dimension_ = dimension;
  elements_.Resize(StorageFor(dimension));
}

void PackedSymMatrix::AddOuterProduct(double weight, Doubles v) {
  for (int r = 0; r < dimension_; ++r) AddScaled((*this)[r], weight * v[r], v);
}

double PackedSymMatrix::RowDot(int row, Doubles v, int stride) const {
  assert(row >= 0 && row < dimension_ && std::ssize(v) > (dimension_ - 1) * stride);
  const double* const elements = elements_.data();
  double sum = 0;
  int at = StorageFor(row);
  // Along the stored row to the diagonal, then down the column.
  for (int j = 0; j < row; ++j) sum += elements[at++] * v[j * stride];
  for (int j = row; j < dimension_; at += ++j) sum += elements[at] * v[j * stride];
  return sum;
}

void PackedSymMatrix::AssignCongruence(const Matrix& a, const Matrix& m) {
  Assign(a.Rows(), [&](int row, int column) { return m.matrixColumnDot(column, a[row]); });
}

void PackedSymMatrix::AssignOuterProduct(const Matrix& a, const Matrix& b) {
  Assign(a.Rows(), [&](int row, int column) { return Dot(a[row], b[column]); });
}

bool PackedSymMatrix::InsertState(int position, double variance) {
  if (Full()) return false;
  const int state = std::min(position, dimension_);
  resizePackedSymmetric(dimension_ + 1);
  for (int r = dimension_ - 1; r > state; --r) {
    const Doubles from = (*this)[r - 1];
    const std::span<double> to = (*this)[r];
    std::ranges::copy(from.first(state), to.begin());
    std::ranges::copy(from.subspan(state), to.begin() + state + 1);
  }
  ResetState(state, variance);
  return true;
}

void PackedSymMatrix::RemoveState(int state) {
  if (state >= dimension_) return;
  for (int r = state + 1; r < dimension_; ++r) {
    const Doubles from = (*this)[r];
    const std::span<double> to = (*this)[r - 1];
    std::ranges::copy(from.first(state), to.begin());
    std::ranges::copy(from.subspan(state + 1), to.begin() + state);
  }
  resizePackedSymmetric(dimension_ - 1);
}

void PackedSymMatrix::EliminateState(int state) {
  const double variance = (*this)(state, state);
  DoubleVector column(elements_.Allocator(), dimension_);
  for (int j = 0; j < dimension_; ++j) column[j] = (*this)(state, j);
  column.Erase(state);
  RemoveState(state);
  if (variance <= 0) return;
  column.Scale(std::sqrt(1 / variance));
  AddOuterProduct(-1, column);
}

void PackedSymMatrix::ResetState(int state, double variance) {
  for (int j = 0; j < dimension_; ++j) (*this)(state, j) = 0;
  (*this)(state, state) = variance;
}

void PackedSymMatrix::MoveState(int from, int to) {
  for (int state = from; state < to; ++state) SwapWithNext(state);
  for (int state = from - 1; state >= to; --state) SwapWithNext(state);
}

void PackedSymMatrix::SwapWithNext(int state) {
  PackedSymMatrix& p = *this;
  const int next = state + 1;
  std::swap(p(state, state), p(next, next));
  std::ranges::swap_ranges(p[state].first(state), p[next]);
  for (int r = next + 1; r < dimension_; ++r) std::swap(p[r][state], p[r][next]);
}

void PackedSymMatrix::CombineStates(int i, int j, double sign) {
  PackedSymMatrix& p = *this;
  if (j < 0) j = dimension_ - 1;
  assert(i != j);
  p(i, i) += p(j, j) + 2 * sign * p(i, j);
  for (int m = 0; m < dimension_; ++m) {
    if (m != i) p(i, m) += sign * p(j, m);
  }
}

bool PackedSymMatrix::Factorize() {
  for (int r = 0; r < dimension_; ++r) {
    const std::span<double> row = (*this)[r];
    // First the row of L D, whose sums run along stored rows; then the row of L and its pivot.
    for (int c = 1; c < r; ++c) row[c] -= Dot(row.first(c), (*this)[c]);
    for (int c = 0; c < r; ++c) {
      const double scaled = row[c];
      row[c] = scaled / (*this)[c][c];
      row[r] -= row[c] * scaled;
    }
    if (!(row[r] >= kSmallestPivot)) return false;  // Also catches a NaN.
  }
  return true;
}

bool PackedSymMatrix::Invert() {
  if (dimension_ == 0) return false;
  const bool regular = dimension_ == 1 ? std::abs(elements_[0]) >= kSmallestPivot : Factorize();
  if (!regular) return false;
  InvertFactors();
  MultiplyInvertedFactors();
  return true;
}

void PackedSymMatrix::InvertFactors() {
  for (int r = 0; r < dimension_; ++r) {
    const std::span<double> row = (*this)[r];
    row[r] = 1 / row[r];
    for (int k = 0; k < r; ++k) {
      row[k] = -row[k];
      AddScaled(row.first(k), row[k], (*this)[k]);
    }
  }
}

/// inverse(L)' * inverse(D) * inverse(L). A row needs only the rows below it, which are still factors.
void PackedSymMatrix::MultiplyInvertedFactors() {
  for (int r = 0; r < dimension_; ++r) {
    const std::span<double> row = (*this)[r];
    for (int c = 0; c < r; ++c) row[c] *= row[r];
    for (int k = r + 1; k < dimension_; ++k) {
      const Doubles below = (*this)[k];
      AddScaled(row, below[k] * below[r], below);
    }
  }
}

}  // namespace plotvista::engine
