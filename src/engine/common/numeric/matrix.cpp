#include "engine/common/numeric/matrix.h"

#include <algorithm>

#include "engine/common/numeric/packed_sym_matrix.h"

namespace plotvista::engine {

void Matrix::Reset(int rows, int columns) {
  ResizeRows(0);
  columns_ = columns;
  ResizeRows(rows);
}

void Matrix::ResizeRows(int rows) {
  rows_ = rows;
  elements_.Resize(rows_ * columns_);
}

void Matrix::SetIdentity() {
  Fill(0);
  for (int i = 0; i < std::min(rows_, columns_); ++i) (*this)(i, i) = 1;
}

double Matrix::matrixColumnDot(int column, Doubles v) const {
  assert(std::ssize(v) >= rows_);
  double sum = 0;
  for (int r = 0; r < rows_; ++r) sum += v[r] * (*this)(r, column);
  return sum;
}

void Matrix::rightMultiplySymmetric(const Matrix& a, const PackedSymMatrix& p) {
  assert(a.Columns() == p.Dimension());
  Reset(a.Rows(), p.Dimension());
  for (int r = 0; r < rows_; ++r) {
    for (int c = 0; c < columns_; ++c) (*this)(r, c) = p.RowDot(c, a[r]);
  }
}

}  // namespace plotvista::engine
