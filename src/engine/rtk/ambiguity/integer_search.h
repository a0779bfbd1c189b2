#pragma once

#include <array>

#include "base/bounded_vector.h"
#include "engine/common/numeric/packed_sym_matrix.h"

// Integer least squares: the whole vectors z with the least chi-square (z - a)' W (z - a), for a float vector a with
// the information matrix W.

namespace plotvista::engine {

inline constexpr int kMaxSearchedAmbiguities = 52;
inline constexpr int kMinCandidates = 2;
inline constexpr int kMaxCandidates = 10;

struct CandidateRecord {
  /// Whole numbers, held as doubles because they only ever meet doubles. Those beyond the problem's size are 0.
  std::array<double, kMaxSearchedAmbiguities> integers{};
  double chiSquare = 0;
};

/// The best candidates met so far, in no order.
class CandidateList {
 public:
  /// `capacity` is brought within `kMinCandidates` and `kMaxCandidates`.
  explicit CandidateList(int capacity);

  /// Once the list is full, a new candidate takes the place of the worst.
  void Add(Doubles integers, double chiSquare);
  /// Takes the integers of a decorrelated problem back to the original one.
  void TransformBack(const Matrix& transform);

  int Count() const { return static_cast<int>(records_.size()); }
  bool Full() const { return Count() == capacity_; }
  const CandidateRecord& operator[](int index) const { return records_[index]; }
  const CandidateRecord* begin() const { return records_.begin(); }
  const CandidateRecord* end() const { return records_.end(); }

  /// The list is full.
  const CandidateRecord& Worst() const { return records_[worst_]; }
  /// The list is not empty. The first of equals.
  const CandidateRecord& Best() const;
  /// The `chiSquareRatio` of the two best; 0 with fewer than two.
  double BestRatio() const;

 private:
  void FindWorst();

  BoundedVector<CandidateRecord, kMaxCandidates> records_;
  int capacity_;
  int worst_ = 0;
};

/// Fills the empty list with the best candidates: a depth-first search in the order of Schnorr and Euchner (1994),
/// within an ellipsoid that shrinks as the list improves. `factors` are those of W, from `PackedSymMatrix::Factorize`.
///
/// Returns the list's `BestRatio`, or 0 when the search had to be cut short. The list stays short of full when too few
/// candidates have a chi-square within 1e9, when a float is not finite, or when the problem is too large for a record.
double searchIntegerCandidates(StackAllocator& allocator, const PackedSymMatrix& factors, Doubles floats,
                               CandidateList& candidates);

/// second / best, at most a million.
double chiSquareRatio(double second, double best);

/// What the ratio must reach with this many ambiguities, for a reliability `level` of 1 to 4. Other levels count as 4.
double ratioCriticalValue(int ambiguities, int level);

}  // namespace plotvista::engine
