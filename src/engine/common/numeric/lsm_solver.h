#pragma once

#include <array>
#include <optional>

#include "base/bounded_vector.h"

namespace plotvista::engine {

/// A small weighted least-squares fit by normal equations, which also names the observation that fits worst.
class LsmSolver {
 public:
  static constexpr int kMaxParameters = 4;
  static constexpr int kMaxObservations = 26;
  /// Entries beyond the number of parameters are ignored, or 0.
  using Parameters = std::array<double, kMaxParameters>;

  struct Fit {
    Parameters solution{};
    int worstObservation = 0;    ///< In the order of adding; the first of equals.
    double largestResidual = 0;  ///< Its absolute weighted residual.
  };

  explicit LsmSolver(int parameterCount);

  void Reset() { observations_.clear(); }
  /// `weight` is 1 / sigma. Observations beyond the 26th are ignored. Returns how many are held.
  int AddObservation(const Parameters& row, double value, double weight = 1);
  int Count() const { return static_cast<int>(observations_.size()); }
  /// All but one observation.
  LsmSolver Without(int observation) const;

  /// Nothing when the observations do not determine the parameters.
  std::optional<Fit> Solve() const;

 private:
  /// Both multiplied by the weight.
  struct Observation {
    Parameters row;
    double value;
  };

  int parameterCount_;
  BoundedVector<Observation, kMaxObservations> observations_;
};

}  // namespace plotvista::engine
