#pragma once

#include "engine/common/records/results.h"
#include "engine/rtk/filter/rtk_filter.h"

namespace plotvista::engine {

/// The variance factor of one kind of observation: near 1 while its residuals agree with their variances.
class HealthSection {
 public:
  HealthSection(double minimum, double maximum) : minimum_(minimum), maximum_(maximum) {}

  /// Takes in the epoch's block and returns the new value. Residuals that hardly change from epoch to epoch do not
  /// average out; with `inflate` the value grows for that.
  double UpdateSection(const MeasurementBlock& block, bool inflate);
  void Reset();

  /// Within the section's bounds, or 0 when it has just started again.
  double Value() const { return value_; }

 private:
  double ChangeSample(const MeasurementBlock& block) const;
  double timeDifferenceStatistic(const MeasurementBlock& block, int degreesOfFreedom) const;
  std::uint32_t IntervalMs(const MeasurementBlock& block) const;
  void StoreEpoch(const MeasurementBlock& block);

  double minimum_;
  double maximum_;
  int epochCount_ = 1;
  double residualFactor_ = 0;  ///< Smoothed, of the residuals.
  double changeFactor_ = 0;    ///< Smoothed, of their change since the epoch before.
  double value_ = 0;
  WeekMs previousTime_ = 0;
  SvSet previousSatellites_;
  SvArray<double> previousResiduals_;
};

struct HealthMonitor {
  PerBand<HealthSection> code = {{0.2, 20}, {0.2, 20}};
  PerBand<HealthSection> carrier = {{0.5, 10}, {0.5, 10}};

  void Reset();
};

/// The variance factor of the filter's last epoch, above 0: the mean of the sections on which a solution of this status
/// rests, weighted by their satellites. The other sections start again.
double solutionHealth(const RtkFilter& filter, HealthMonitor& monitor, RtkStatus status, bool kinematic);

}  // namespace plotvista::engine
