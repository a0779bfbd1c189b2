#pragma once

#include <cassert>
#include <span>

#include "engine/common/numeric/double_vector.h"

namespace plotvista::engine {

/// A general matrix in an arena, stored row by row. It starts as all 0. `m[r]` is a row, `m(r, c)` an element.
/// The operands of a product must be other objects than its target.
class Matrix {
 public:
  Matrix(StackAllocator& allocator, int rows, int columns) : Matrix(allocator, rows, columns, rows * columns) {}
  /// `capacity` is the greatest number of elements that the matrix will ever have.
  Matrix(StackAllocator& allocator, int rows, int columns, int capacity)
      : rows_(rows), columns_(columns), elements_(allocator, rows * columns, capacity) {}

  int Rows() const { return rows_; }
  int Columns() const { return columns_; }

  std::span<double> operator[](int row) { return {elements_.data() + RowStart(row), RowLength()}; }
  Doubles operator[](int row) const { return {elements_.data() + RowStart(row), RowLength()}; }
  double& operator()(int row, int column) { return elements_.data()[Position(row, column)]; }
  double operator()(int row, int column) const { return elements_.data()[Position(row, column)]; }

  /// Gives the matrix a new shape, all 0.
  void Reset(int rows, int columns);
  /// Keeps the leading rows; new ones are 0.
  void ResizeRows(int rows);
  void Fill(double value) { elements_.Fill(value); }
  void Scale(double factor) { elements_.Scale(factor); }
  /// Ones on the diagonal, 0 elsewhere.
  void SetIdentity();

  /// The product of one column with `v`.
  double matrixColumnDot(int column, Doubles v) const;

  /// this = a * p
  void rightMultiplySymmetric(const Matrix& a, const PackedSymMatrix& p);

 private:
  int RowStart(int row) const {
    assert(row >= 0 && row < rows_);
    return row * columns_;
  }
  int Position(int row, int column) const {
    assert(column >= 0 && column < columns_);
    return RowStart(row) + column;
  }
  std::size_t RowLength() const { return static_cast<std::size_t>(columns_); }

  int rows_;
  int columns_;
  DoubleVector elements_;
};

}  // namespace plotvista::engine
