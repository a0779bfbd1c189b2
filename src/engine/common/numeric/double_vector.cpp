#include "engine/common/numeric/double_vector.h"

#include <numeric>

#include "engine/common/numeric/matrix.h"
#include "engine/common/numeric/packed_sym_matrix.h"

namespace plotvista::engine {

void DoubleVector::Resize(int size) {
  assert(size >= 0 && size <= Capacity());
  if (size > size_) std::fill(end(), data() + size, 0.0);
  size_ = size;
}

void DoubleVector::Assign(Doubles values) {
  assert(std::ssize(values) <= Capacity());
  size_ = static_cast<int>(values.size());
  std::ranges::copy(values, data());
}

bool DoubleVector::Insert(int position, double value) {
  if (size_ == Capacity()) return false;
  data()[size_++] = value;
  Move(size_ - 1, std::min(position, size_ - 1));
  return true;
}

void DoubleVector::Erase(int position) {
  Move(position, size_ - 1);
  --size_;
}

void DoubleVector::Move(int from, int to) {
  const double value = (*this)[from];
  for (int i = from; i < to; ++i) (*this)[i] = (*this)[i + 1];
  for (int i = from; i > to; --i) (*this)[i] = (*this)[i - 1];
  (*this)[to] = value;
}

void DoubleVector::AssignProduct(const Matrix& m, Doubles v) {
  Resize(m.Rows());
  for (int r = 0; r < size_; ++r) data()[r] = engine::Dot(m[r], v);
}

void DoubleVector::AssignSymProduct(const PackedSymMatrix& p, Doubles v) {
  Resize(p.Dimension());
  for (int r = 0; r < size_; ++r) data()[r] = p.RowDot(r, v);
}

double DoubleVector::Mean() const { return empty() ? 0 : std::accumulate(begin(), end(), 0.0) / size_; }

}  // namespace plotvista::engine
