#pragma once

#include <algorithm>
#include <cassert>
#include <span>

#include "engine/common/numeric/stack_allocator.h"
#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

class Matrix;
class PackedSymMatrix;

/// Operands are spans, so a vector, a matrix row and a plain array serve alike.
using Doubles = std::span<const double>;

/// Summed over the length of `a`, in increasing order.
inline double Dot(Doubles a, Doubles b) {
  assert(b.size() >= a.size());
  double sum = 0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += a[i] * b[i];
  return sum;
}

/// target += scale * source, over the length of `target`.
inline void AddScaled(std::span<double> target, double scale, Doubles source) {
  assert(source.size() >= target.size());
  for (std::size_t i = 0; i < target.size(); ++i) target[i] += scale * source[i];
}

/// A vector in an arena, whose size may change up to the capacity it was built with. New elements are 0.
class DoubleVector {
 public:
  DoubleVector(StackAllocator& allocator, int size) : DoubleVector(allocator, size, size) {}
  DoubleVector(StackAllocator& allocator, int size, int capacity) : block_(allocator, capacity) { Resize(size); }
  /// The copy has the same capacity, in the same arena.
  DoubleVector(const DoubleVector& other) : block_(other.Allocator(), other.Capacity()) { Assign(other); }
  DoubleVector& operator=(const DoubleVector& other) {
    if (this != &other) Assign(other);
    return *this;
  }

  int size() const { return size_; }
  bool empty() const { return size_ == 0; }
  int Capacity() const { return block_.size(); }
  StackAllocator& Allocator() const { return block_.Allocator(); }
  double* data() { return block_.data(); }
  const double* data() const { return block_.data(); }
  double* begin() { return data(); }
  const double* begin() const { return data(); }
  double* end() { return data() + size_; }
  const double* end() const { return data() + size_; }

  double& operator[](int i) {
    assert(i >= 0 && i < size_);
    return data()[i];
  }
  double operator[](int i) const {
    assert(i >= 0 && i < size_);
    return data()[i];
  }

  /// The three elements from `first` on.
  Vector3 Vector3At(int first) const { return {(*this)[first], (*this)[first + 1], (*this)[first + 2]}; }
  void SetVector3(int first, const Vector3& v) {
    for (int axis = 0; axis < 3; ++axis) (*this)[first + axis] = v[axis];
  }

  void Resize(int size);
  /// Takes the size and the elements of `values`.
  void Assign(Doubles values);
  /// Inserts at min(position, size). False, with nothing changed, when the vector is full.
  bool Insert(int position, double value);
  bool Append(double value) { return Insert(size_, value); }
  void Erase(int position);
  /// Moves one element, shifting those in between: the partner of `PackedSymMatrix::MoveState`.
  void Move(int from, int to);

  /// this = m * v. `v` must be another vector.
  void AssignProduct(const Matrix& m, Doubles v);
  /// this = p * v. `v` must be another vector.
  void AssignSymProduct(const PackedSymMatrix& p, Doubles v);

  double Dot(Doubles other) const { return engine::Dot(*this, other); }
  /// 0 for an empty vector.
  double Mean() const;

  void Fill(double value) { std::fill(begin(), end(), value); }
  void Add(Doubles other) { AddScaled(*this, 1, other); }
  void Subtract(Doubles other) { AddScaled(*this, -1, other); }
  void Scale(double factor) {
    for (double& x : *this) x *= factor;
  }
  void Divide(double divisor) { Scale(1 / divisor); }
  void SubtractScalar(double value) {
    for (double& x : *this) x -= value;
  }

 private:
  StackAllocator::Block block_;
  int size_ = 0;
};

}  // namespace plotvista::engine
