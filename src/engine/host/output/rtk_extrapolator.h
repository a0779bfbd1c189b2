#pragma once

#include <array>
#include <optional>

#include "engine/host/output/record_assembly.h"

namespace plotvista::engine {

/// Fast RTK. An RTK solution is late by the delay of the correction link; adding what the position filter has moved
/// since brings it to the newest rover epoch. For that, the movement since each of the last ten whole seconds is kept.
class RtkExtrapolator {
 public:
  /// A valid result on a whole second. It is ignored when its epoch has passed and the movement since is not known, and
  /// when it is float and a fix of the last five seconds is held that was computed from the same base position.
  void AddRtkResult(const RtkEpochResult& result, const BaseStation& base);
  /// Every epoch of the position filter, with its movement since the one before.
  void AddFilterEpoch(WeekMs time, KfpDisplacementBlock step);

  /// Milliseconds between the RTK result held and the filter's last epoch; nothing without either.
  std::optional<int> AgeMs() const;
  /// Whether the movement since the result held is known.
  bool CanExtrapolate() const { return sinceResult_.valid; }
  /// The result held, at the epoch of `now`, which is the filter's last. Fixed solutions turn float after 20 s.
  SolutionRecord Extrapolate(const KfpSolution& now, const Matrix3& localAxes, EngineLog log = {}) const;

 private:
  static constexpr std::size_t kSecondsKept = 10;

  bool HoldsFixAgainst(const RtkEpochResult& result) const;
  void Accumulate(const KfpDisplacementBlock& step);
  void SetNewestSum(const KfpDisplacementBlock& sum);

  RtkEpochResult result_;
  BaseStation base_;
  KfpDisplacementBlock sinceResult_;
  std::array<KfpDisplacementBlock, kSecondsKept> sums_;  ///< A ring: the movement since each whole second.
  std::size_t newest_ = 0;
  std::optional<WeekMs> filterTime_;
};

constexpr bool IsWholeSecond(WeekMs time) { return time % 1000 == 0; }

}  // namespace plotvista::engine
