#include "engine/rtk/solution/health.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

constexpr double kForgetting = 0.5;
constexpr double kReferenceIntervalMs = 100000;  ///< After which residuals count as independent.
constexpr int kLongWindow = 10;                  ///< Epochs.
constexpr int kShortWindow = 3;
constexpr std::uint32_t kRestartGapMs = 30000;
constexpr int kLargestInflation = 10000;

/// A statistic of few degrees of freedom says little, so it is drawn towards what was expected.
double drawTowards(double expected, double statistic, int degreesOfFreedom) {
  const double doubt = std::pow(kForgetting, degreesOfFreedom);
  return (1 - doubt) * statistic + doubt * expected;
}

void smooth(double& average, double sample, int window) { average += (sample - average) / window; }

double varianceFactor(const MeasurementBlock& block) {
  double sum = 0;
  for (const SvIndex sv : block.satellites) {
    const DesignRow& row = block.RowOf(sv);
    sum += Square(row.residual) / row.variance;
  }
  return sum / std::max(block.degreesOfFreedom, 1);
}

}  // namespace

double HealthSection::UpdateSection(const MeasurementBlock& block, bool inflate) {
  smooth(changeFactor_, ChangeSample(block), epochCount_ < kLongWindow ? epochCount_ : kShortWindow);
  smooth(residualFactor_, drawTowards(1, varianceFactor(block), block.degreesOfFreedom),
         std::min(epochCount_, kShortWindow));

  const double largest = std::min(epochCount_, kLargestInflation);
  const double inflation = inflate ? std::clamp(residualFactor_ / changeFactor_, 1.0, largest) : 1;
  value_ = std::clamp(residualFactor_ * inflation, minimum_, maximum_);
  StoreEpoch(block);
  return value_;
}

void HealthSection::Reset() {
  epochCount_ = 1;
  residualFactor_ = changeFactor_ = value_ = 0;
}

double HealthSection::ChangeSample(const MeasurementBlock& block) const {
  constexpr double kFirstIntervalMs = 1000;
  if (epochCount_ == 1) return kFirstIntervalMs / kReferenceIntervalMs;

  // A satellite that has just joined has no change to show.
  const int joined = block.satellites.Count() - previousSatellites_.Count();
  const int freedom = block.degreesOfFreedom - (joined >= 0 && joined < block.degreesOfFreedom ? joined : 0);
  return drawTowards(IntervalMs(block) / kReferenceIntervalMs, timeDifferenceStatistic(block, freedom), freedom);
}

double HealthSection::timeDifferenceStatistic(const MeasurementBlock& block, int degreesOfFreedom) const {
  double sum = 0;
  const SvSet continued = block.satellites & previousSatellites_;
  for (const SvIndex sv : continued) {
    const DesignRow& row = block.RowOf(sv);
    sum += Square(row.residual - previousResiduals_[sv]) / row.variance;
  }
  return sum / 2 / std::max(degreesOfFreedom, 1);
}

std::uint32_t HealthSection::IntervalMs(const MeasurementBlock& block) const {
  return std::abs(DifferenceMs(*block.epochTime, previousTime_));
}

void HealthSection::StoreEpoch(const MeasurementBlock& block) {
  if (block.satellites.Empty()) return;
  if (epochCount_ > 1 && IntervalMs(block) >= kRestartGapMs) Reset();
  // Beyond the largest inflation the count makes no difference.
  epochCount_ = std::min(epochCount_ + 1, kLargestInflation);
  previousTime_ = *block.epochTime;
  previousSatellites_ = block.satellites;
  for (const DesignRow& row : block.rows) previousResiduals_[row.sv] = row.residual;
}

void HealthMonitor::Reset() {
  for (const Band band : kBands) {
    code[band].Reset();
    carrier[band].Reset();
  }
}

double solutionHealth(const RtkFilter& filter, HealthMonitor& monitor, RtkStatus status, bool kinematic) {
  const bool restsOnCode = status != RtkStatus::None && status != RtkStatus::Fixed;
  const bool restsOnCarrier = status >= RtkStatus::Float;
  // A solution averages over time when the rover is static, or through its float ambiguities.
  const bool inflate = !kinematic || (restsOnCode && restsOnCarrier);

  double sum = 0;
  int count = 0;
  const auto take = [&](HealthSection& section, const MeasurementBlock& block, bool counts) {
    if (!counts || !block.IsOf(filter.lastEpochTime)) return section.Reset();
    sum += block.satellites.Count() * section.UpdateSection(block, inflate);
    count += block.satellites.Count();
  };
  for (const Band band : kBands) {
    take(monitor.code[band], filter.codeBlocks[band], restsOnCode);
    take(monitor.carrier[band], filter.carrierBlocks[band], restsOnCarrier);
  }
  return sum > 0 ? sum / count : 1;
}

}  // namespace plotvista::engine
