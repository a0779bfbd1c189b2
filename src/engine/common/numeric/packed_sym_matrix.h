#pragma once

#include <cassert>
#include <span>

#include "engine/common/numeric/double_vector.h"
#include "engine/common/numeric/matrix.h"

namespace plotvista::engine {

/// A symmetric matrix in an arena, stored as its lower triangle row by row: above all the covariance of a filter whose
/// states come and go. It starts as all 0. `p(i, j)` and `p(j, i)` are the same element; `p[i]` is the stored part of
/// row i, its first i + 1 elements. Every operation works in place.
class PackedSymMatrix {
 public:
  /// The doubles that a matrix of this dimension takes from its arena.
  static constexpr int StorageFor(int dimension) { return dimension * (dimension + 1) / 2; }

  PackedSymMatrix(StackAllocator& allocator, int dimension) : PackedSymMatrix(allocator, dimension, dimension) {}
  PackedSymMatrix(StackAllocator& allocator, int dimension, int capacity)
      : dimension_(dimension), elements_(allocator, StorageFor(dimension), StorageFor(capacity)) {}

  int Dimension() const { return dimension_; }
  bool Full() const { return StorageFor(dimension_ + 1) > elements_.Capacity(); }

  double& operator()(int i, int j) { return elements_[Position(i, j)]; }
  double operator()(int i, int j) const { return elements_[Position(i, j)]; }
  std::span<double> operator[](int row) { return {&elements_[StorageFor(row)], static_cast<std::size_t>(row + 1)}; }
  Doubles operator[](int row) const {
    assert(row >= 0 && row < dimension_);
    return {elements_.data() + StorageFor(row), static_cast<std::size_t>(row + 1)};
  }
  /// The 3 x 3 block on the diagonal from state `first` on.
  Matrix3 Block3(int first) const;

  /// Keeps the leading block; new rows are 0.
  void resizePackedSymmetric(int dimension);
  void Fill(double value) { elements_.Fill(value); }
  void Scale(double factor) { elements_.Scale(factor); }
  /// `other` has the same dimension.
  void Add(const PackedSymMatrix& other) { elements_.Add(other.elements_); }
  void subtractPackedElements(const PackedSymMatrix& other) { elements_.Subtract(other.elements_); }
  /// this += weight * v * v'
  void AddOuterProduct(double weight, Doubles v);

  /// The product of the whole of row `row` with every `stride`th element of `v`.
  double RowDot(int row, Doubles v, int stride = 1) const;

  /// Takes the dimension, and `element(row, column)` for each place of the lower triangle.
  template <typename Element>
  void Assign(int dimension, Element element) {
    resizePackedSymmetric(dimension);
    double* next = elements_.data();
    for (int row = 0; row < dimension; ++row) {
      for (int column = 0; column <= row; ++column) *next++ = element(row, column);
    }
  }
  /// this = a * m, known to be symmetric: for A P A', `m` is P A'.
  void AssignCongruence(const Matrix& a, const Matrix& m);
  /// this = a * b', known to be symmetric: for B W B', `a` is B W.
  void AssignOuterProduct(const Matrix& a, const Matrix& b);
  /// this = m * H', known to be symmetric, for a sparse H: `sparseRowDot(k, v)` is the product of its row k with v.
  template <typename SparseRowDot>
  void AssignKernelProduct(const Matrix& m, SparseRowDot sparseRowDot) {
    Assign(m.Rows(), [&](int row, int column) { return sparseRowDot(column, m[row]); });
  }

  /// Inserts an uncorrelated state at min(position, dimension). False, with nothing changed, when the matrix is full.
  bool InsertState(int position, double variance);
  /// Forgets a state: the others keep their covariance.
  void RemoveState(int state);
  /// Takes a state as known exactly: conditions the others on it, then removes it. One without a positive variance is
  /// only removed.
  void EliminateState(int state);
  /// Makes a state uncorrelated, with this variance.
  void ResetState(int state, double variance);
  /// Moves a state up or down, shifting those in between.
  void MoveState(int from, int to);
  /// State i becomes state i minus state j; a negative j means the last state.
  void DifferenceStates(int i, int j) { CombineStates(i, j, -1); }
  /// State i becomes state i plus state j; a negative j means the last state.
  void SumStates(int i, int j) { CombineStates(i, j, 1); }

  /// L D L': leaves the unit triangle L below the diagonal and D on it. False at a pivot below 1e-15, and the matrix is
  /// then spoilt.
  [[nodiscard]] bool Factorize();
  /// False, with the matrix spoilt, when it is empty or cannot be factorised. A single element may be negative.
  [[nodiscard]] bool Invert();

 private:
  static constexpr int Position(int i, int j) { return i >= j ? StorageFor(i) + j : StorageFor(j) + i; }

  void SwapWithNext(int state);
  void CombineStates(int i, int j, double sign);
  void InvertFactors();
  void MultiplyInvertedFactors();

  int dimension_;
  DoubleVector elements_;
};

}  // namespace plotvista::engine
