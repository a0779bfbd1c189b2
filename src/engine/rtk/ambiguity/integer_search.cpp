#include "engine/rtk/ambiguity/integer_search.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

constexpr double kStartingBound = 1e9;
constexpr double kSmallestBound = 1e-9;
constexpr int kMaxSteps = std::numeric_limits<int>::max() - 1;

/// The search's place on each level. Level n - 1 is the top; a level's estimate depends on the integers above it.
class Enumeration {
 public:
  Enumeration(StackAllocator& allocator, const PackedSymMatrix& factors, Doubles floats)
      : floats_(floats), size_(floats.size()), columns_(allocator, factors.Dimension(), factors.Dimension()) {
    for (int row = 0; row < factors.Dimension(); ++row) {
      for (int column = 0; column <= row; ++column) columns_(column, row) = factors[row][column];
    }
  }

  /// Starts a level at its nearest integer. `above` is the chi-square of the levels above it.
  void Enter(int level, double above) {
    const double estimate =
        floats_[level] - Dot(columns_[level].subspan(level + 1), Doubles(distances_).subspan(level + 1));
    integers_[level] = std::floor(estimate + 0.5);
    levels_[level] = {estimate, estimate > integers_[level] ? 1.0 : -1.0, above, columns_(level, level)};
    distances_[level] = integers_[level] - floats_[level];
  }

  /// Goes to the level's next nearest integer, on alternate sides of the estimate.
  void Advance(int level) {
    double& step = levels_[level].step;
    integers_[level] += step;
    step = (step <= 0 ? 1 : -1) - step;
    distances_[level] = integers_[level] - floats_[level];
  }

  /// Of this level and all above it.
  double ChiSquare(int level) const {
    const Level& at = levels_[level];
    return at.above + at.weight * Square(integers_[level] - at.estimate);
  }

  Doubles Integers() const { return Doubles(integers_).first(size_); }

 private:
  struct Level {
    double estimate;
    double step;
    double above;
    double weight;
  };

  Doubles floats_;
  std::size_t size_;
  Matrix columns_;  ///< The factors transposed, so that an estimate is a sum along a row.
  std::array<Level, kMaxSearchedAmbiguities> levels_{};
  std::array<double, kMaxSearchedAmbiguities> integers_{};
  std::array<double, kMaxSearchedAmbiguities> distances_{};  ///< Integer minus float.
};

}  // namespace

CandidateList::CandidateList(int capacity) : capacity_(std::clamp(capacity, kMinCandidates, kMaxCandidates)) {}

void CandidateList::Add(Doubles integers, double chiSquare) {
  const int place = Full() ? worst_ : Count();
  if (!Full()) records_.push_back({});
  std::ranges::copy(integers, records_[place].integers.begin());
  records_[place].chiSquare = chiSquare;
  if (Full()) FindWorst();
}

void CandidateList::FindWorst() {
  worst_ = 0;
  for (int i = Count() - 1; i > 0; --i) {
    if (records_[i].chiSquare > records_[worst_].chiSquare) worst_ = i;
  }
}

void CandidateList::TransformBack(const Matrix& transform) {
  for (CandidateRecord& record : records_) {
    const auto decorrelated = record.integers;
    for (int j = 0; j < transform.Columns(); ++j) record.integers[j] = transform.matrixColumnDot(j, decorrelated);
  }
}

const CandidateRecord& CandidateList::Best() const {
  return *std::ranges::min_element(records_, {}, &CandidateRecord::chiSquare);
}

double CandidateList::BestRatio() const {
  if (Count() < kMinCandidates) return 0;
  const CandidateRecord& best = Best();
  double second = std::numeric_limits<double>::infinity();
  for (const CandidateRecord& record : records_) {
    if (&record != &best) second = std::min(second, record.chiSquare);
  }
  return chiSquareRatio(second, best.chiSquare);
}

double searchIntegerCandidates(StackAllocator& allocator, const PackedSymMatrix& factors, Doubles floats,
                               CandidateList& candidates) {
  const int n = factors.Dimension();
  if (n == 0 || n > kMaxSearchedAmbiguities) return 0;
  if (!std::ranges::all_of(floats, [](double value) { return std::isfinite(value); })) return 0;

  Enumeration enumeration(allocator, factors, floats);
  double bound = kStartingBound;
  int level = n - 1;
  enumeration.Enter(level, 0);
  for (int step = 0; step < kMaxSteps; ++step) {
    const double chiSquare = enumeration.ChiSquare(level);
    if (!(chiSquare <= bound)) {
      if (++level == n) return candidates.BestRatio();
      enumeration.Advance(level);
    } else if (level > 0) {
      enumeration.Enter(--level, chiSquare);
    } else {
      candidates.Add(enumeration.Integers(), chiSquare);
      if (candidates.Full() && candidates.Worst().chiSquare > kSmallestBound) bound = candidates.Worst().chiSquare;
      enumeration.Advance(level);
    }
  }
  return 0;
}

double chiSquareRatio(double second, double best) {
  constexpr double kLargestRatio = 1e6;
  return best * kLargestRatio <= second ? kLargestRatio : second / best;
}

double ratioCriticalValue(int ambiguities, int level) {
  // A row for each number of ambiguities from 1, the last for 16 and more; a column for each level.
  static constexpr std::array<std::array<float, 4>, 16> kTable = {{
      {7.3F, 37.0F, 73.0F, 365.0F},
      {7.3F, 37.0F, 73.0F, 365.0F},
      {3.4F, 9.7F, 15.5F, 45.5F},
      {2.35F, 5.2F, 7.4F, 16.4F},
      {1.93F, 3.6F, 4.7F, 9.0F},
      {1.7F, 2.83F, 3.56F, 6.1F},
      {1.56F, 2.4F, 2.92F, 4.6F},
      {1.46F, 2.13F, 2.53F, 3.75F},
      {1.39F, 1.95F, 2.26F, 3.2F},
      {1.34F, 1.81F, 2.07F, 2.83F},
      {1.29F, 1.71F, 1.93F, 2.55F},
      {1.25F, 1.63F, 1.82F, 2.35F},
      {1.23F, 1.56F, 1.73F, 2.19F},
      {1.21F, 1.51F, 1.66F, 2.06F},
      {1.2F, 1.47F, 1.6F, 1.96F},
      {1.2F, 1.44F, 1.56F, 1.88F},
  }};
  const auto entry = [](const auto& entries, int number) {
    return number >= 1 && number <= std::ssize(entries) ? entries[number - 1] : entries.back();
  };
  return entry(entry(kTable, ambiguities), level);
}

}  // namespace plotvista::engine
