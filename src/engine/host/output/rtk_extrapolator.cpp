#include "engine/host/output/rtk_extrapolator.h"

#include <algorithm>
#include <cstdlib>

namespace plotvista::engine {
namespace {

constexpr int kLongestFixedAgeMs = 20000;
/// Code noise may unfix an epoch or two, and a float solution is metres from a fix that is still good.
constexpr int kLongestFixHoldMs = 5000;

}  // namespace

void RtkExtrapolator::AddRtkResult(const RtkEpochResult& result, const BaseStation& base) {
  const auto sum = std::ranges::find_if(sums_, [&](const auto& s) { return s.valid && s.since == result.time; });
  const bool aheadOfFilter = !filterTime_ || DifferenceMs(result.time, *filterTime_) > 0;
  if (sum == sums_.end() && !aheadOfFilter) return;
  if (base == base_ && HoldsFixAgainst(result)) return;
  result_ = result;
  base_ = base;
  sinceResult_ = sum != sums_.end() ? *sum : KfpDisplacementBlock{};
}

/// Not after a reset: what RTK has given up may have been wrong.
bool RtkExtrapolator::HoldsFixAgainst(const RtkEpochResult& result) const {
  return sinceResult_.valid && result_.status == RtkStatus::Fixed && result.status != RtkStatus::Fixed &&
         result.epochCounter > result_.epochCounter && DifferenceMs(result.time, result_.time) <= kLongestFixHoldMs;
}

void RtkExtrapolator::AddFilterEpoch(WeekMs time, KfpDisplacementBlock step) {
  // The noise of the epoch between two steps cancels out in their sum, so a second costs the same at any rate.
  step.covariance = step.covariance * std::min(1.0, ToSeconds(ElapsedMs(step.since, time)));
  Accumulate(step);
  if (step.valid && IsWholeSecond(step.since)) SetNewestSum(step);
  if (IsWholeSecond(time)) {
    newest_ = (newest_ + 1) % sums_.size();
    SetNewestSum({.valid = true, .since = time});
  }
  filterTime_ = time;
}

/// A step that does not begin at the last epoch leaves a gap in every sum.
void RtkExtrapolator::Accumulate(const KfpDisplacementBlock& step) {
  const bool continues = step.valid && step.since == filterTime_;
  const auto add = [&](KfpDisplacementBlock& sum) {
    sum.valid = sum.valid && continues;
    if (!sum.valid) return;
    sum.displacement += step.displacement;
    sum.covariance += step.covariance;
  };
  add(sinceResult_);
  std::ranges::for_each(sums_, add);
}

void RtkExtrapolator::SetNewestSum(const KfpDisplacementBlock& sum) {
  sums_[newest_] = sum;
  if (result_.valid && result_.time == sum.since) sinceResult_ = sum;
}

std::optional<int> RtkExtrapolator::AgeMs() const {
  if (!result_.valid || !filterTime_) return std::nullopt;
  return std::abs(DifferenceMs(*filterTime_, result_.time));
}

SolutionRecord RtkExtrapolator::Extrapolate(const KfpSolution& now, const Matrix3& localAxes, EngineLog log) const {
  if (!CanExtrapolate()) return EmptyRecord(now.time, SolutionIndicator::RtkFloat);

  RtkEpochResult moved = result_;
  moved.time = now.time;
  moved.baseline += sinceResult_.displacement;
  moved.positionCovariance += sinceResult_.covariance;
  moved.velocity = now.velocity.value_or(Vector3{});

  SolutionRecord record = AssembleRtkRecord(moved, base_, localAxes, log);
  const int ageMs = AgeMs().value_or(0);
  record.baseCorrAge = ToSeconds(static_cast<WeekMs>(ageMs));
  if (ageMs > kLongestFixedAgeMs) record.posSolIndicator = SolutionIndicator::RtkFloat;
  return record;
}

}  // namespace plotvista::engine
