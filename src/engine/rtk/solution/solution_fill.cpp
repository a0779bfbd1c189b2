#include "engine/rtk/solution/solution_fill.h"

#include <algorithm>
#include <utility>

namespace plotvista::engine {
namespace {

constexpr std::uint32_t kLongestIntervalMs = 100000;
constexpr std::uint32_t kIntervalsAveraged = 10;

ResidualList listResiduals(const ResidualRecord& record, int count) {
  ResidualList list{.satellites = record.satellites};
  for (int i = 0; i < std::min(count, kMaxResultResiduals); ++i) list.values.push_back(record.values[i]);
  return list;
}

Matrix3 covarianceInMetres(const FilterStateSpace& space, int first) {
  return space.covariance.Block3(first) * Square(kL1Wavelength);
}

}  // namespace

void EpochInterval::updateEpochInterval(WeekMs time) {
  const std::uint32_t now = time < last_ ? time + kMillisecondsPerWeek : time;
  // Unsigned on purpose: a step back wraps round to a gap that is far too long to count.
  const std::uint32_t interval = now - last_;
  last_ = now;
  if (interval > kLongestIntervalMs) return;

  const std::uint32_t regular = std::min(interval, std::exchange(previousInterval_, interval));
  count_ = std::min(count_ + 1, kIntervalsAveraged);
  const double weight = 1.0 / count_;
  meanMs_ = static_cast<std::uint32_t>((1 - weight) * meanMs_ + weight * regular + 0.5);
}

void fillSolution(const RtkFilter& filter, const UpdateStatistics& statistics, RtkEpochResult& result) {
  const FilterStateSpace& space = filter.states;
  const BaselineAndClock estimate = readBaselineAndClock(space);
  result.baseline = estimate.baseline;
  result.clock = estimate.clock;
  result.positionSigma = positionSigma(space);
  result.positionCovariance = covarianceInMetres(space, space.layout.BaselineIndex());
  result.contrastVector = filter.contrast.Smoothed();
  result.lastContrastInput = filter.contrast.LastInput();

  const bool moving = space.layout.hasVelocity;
  const int velocity = space.layout.VelocityIndex();
  result.velocity = moving ? space.stateValues.Vector3At(velocity) * kL1Wavelength : Vector3{};
  result.velocityCovariance = moving ? covarianceInMetres(space, velocity) : Matrix3{};

  for (const Band band : kBands) {
    result.code[band].rms = statistics.code[band].statistic;
    result.carrier[band].rms = statistics.carrier[band].statistic;
  }
  result.codeResiduals = listResiduals(statistics.code.l1, result.code.l1.count);
  result.carrierResiduals = listResiduals(statistics.carrier.l1, result.carrier.l1.count);
}

RtkStatus classifySolution(const PerBand<SvSet>& fixed, const PerBand<SvSet>& floating, SvSet used,
                           int kinematicsModel) {
  const SvSet partial = (fixed.l1 & floating.l2) | (fixed.l2 & floating.l1);
  const int partialCount = partial.Count();
  const int fixedCount = ((fixed.l1 | fixed.l2) - partial).Count();
  const int floatCount = ((floating.l1 | floating.l2) - partial).Count();
  const int needed = kinematicsModel > static_cast<int>(DynamicsModel::QuasiStatic) ? kPosClockStates : 1;

  if (used.Count() < needed) return RtkStatus::None;
  if (fixedCount >= needed) return RtkStatus::Fixed;
  if (fixedCount + partialCount >= needed) return RtkStatus::PartiallyFixed;
  return fixedCount + partialCount + floatCount >= needed ? RtkStatus::Float : RtkStatus::Code;
}

RtkStatus solutionStatus(const RtkFilter& filter, WeekMs time, const PerBand<SvSet>& excluded, int kinematicsModel) {
  PerBand<SvSet> fixed;
  PerBand<SvSet> floating;
  for (const Band band : kBands) {
    fixed[band] = fixedSvs(filter, band, time);
    floating[band] = floatSvs(filter, band, time) - excluded[band];
  }
  return classifySolution(fixed, floating, updateSvs(filter, time), kinematicsModel);
}

}  // namespace plotvista::engine
