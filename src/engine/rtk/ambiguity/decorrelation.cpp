#include "engine/rtk/ambiguity/decorrelation.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

constexpr double kLovaszFactor = 0.75;
constexpr int kMaxAdvances = 1000;

/// Applies each integer operation to the problem, to Z, and to the L D L' factors that steer the reduction.
struct Reduction {
  PackedSymMatrix& factors;
  PackedSymMatrix& information;
  Matrix& transform;
  std::span<double> floats;

  /// Brings L(k, j) within one half by subtracting a multiple of component j from component k > j.
  void SizeReduce(int k, int j) {
    const std::span<double> row = factors[k];
    const double multiple = std::floor(row[j] + 0.5);
    if (multiple == 0) return;
    AddScaled(row.first(j), -multiple, factors[j]);
    row[j] -= multiple;
    gaussTransform(k, j, multiple);
    floats[j] += multiple * floats[k];
    AddScaled(transform[k], -multiple, transform[j]);
  }

  void gaussTransform(int k, int j, double multiple) {
    PackedSymMatrix& w = information;
    w(k, k) += (multiple * w(j, j) - 2 * w(k, j)) * multiple;
    for (int t = 0; t < w.Dimension(); ++t) {
      if (t != k) w(k, t) -= multiple * w(j, t);
    }
  }

  bool NeedsSwap(int k) const {
    return factors(k, k) < (kLovaszFactor - Square(factors(k, k - 1))) * factors(k - 1, k - 1);
  }

  /// Exchanges components k - 1 and k.
  void Swap(int k) {
    information.MoveState(k - 1, k);
    std::swap(floats[k - 1], floats[k]);
    std::ranges::swap_ranges(transform[k - 1], transform[k]);

    const std::span<double> upper = factors[k - 1];
    const std::span<double> lower = factors[k];
    const double link = lower[k - 1];
    const double pivot = lower[k] + Square(link) * upper[k - 1];
    const double newLink = link * upper[k - 1] / pivot;
    lower[k] = upper[k - 1] * lower[k] / pivot;
    lower[k - 1] = newLink;
    upper[k - 1] = pivot;
    std::ranges::swap_ranges(upper.first(k - 1), lower);
    for (int i = k + 1; i < factors.Dimension(); ++i) {
      const std::span<double> row = factors[i];
      const double moved = row[k - 1] - link * row[k];
      row[k - 1] = newLink * moved + row[k];
      row[k] = moved;
    }
  }
};

}  // namespace

bool decorrelate(StackAllocator& allocator, PackedSymMatrix& information, Matrix& transform, std::span<double> floats) {
  const int n = information.Dimension();
  transform.SetIdentity();
  PackedSymMatrix factors(allocator, n);
  factors = information;
  if (!factors.Factorize()) return false;

  Reduction reduction{factors, information, transform, floats};
  for (int k = 1, advances = 0; k < n;) {
    if (advances > kMaxAdvances) return false;
    reduction.SizeReduce(k, k - 1);
    if (reduction.NeedsSwap(k)) {
      reduction.Swap(k);
      k = std::max(k - 1, 1);
      continue;
    }
    for (int j = k - 2; j >= 0; --j) reduction.SizeReduce(k, j);
    ++k;
    ++advances;
  }
  return true;
}

}  // namespace plotvista::engine
