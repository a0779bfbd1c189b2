#pragma once

#include <cstdint>
#include <limits>

#include "engine/common/records/results.h"
#include "engine/rtk/update/update_statistics.h"

namespace plotvista::engine {

/// The running mean of the time between epochs. Gaps and the end of the week are passed over: an interval counts no
/// longer than the one before it.
class EpochInterval {
 public:
  void updateEpochInterval(WeekMs time);
  double meanEpochInterval() const { return meanMs_ * 0.001; }

 private:
  std::uint32_t last_ = 2 * std::uint32_t{kMillisecondsPerWeek};  ///< Too far from any first epoch to count.
  std::uint32_t previousInterval_ = std::numeric_limits<std::uint32_t>::max();
  std::uint32_t meanMs_ = 1000;
  std::uint32_t count_ = 0;
};

/// Writes what the filter knows into `result`: baseline, clock, velocity, contrast vectors, position sigma, both
/// covariances and the residuals. All are in metres, the covariances too. The updates' counts must be there already;
/// they say how many residuals are this epoch's.
void fillSolution(const RtkFilter& filter, const UpdateStatistics& statistics, RtkEpochResult& result);

/// A satellite that is fixed on one band and float on the other counts as partial. A moving rover needs four
/// satellites for a status, a stationary one a single satellite. `kinematicsModel` is the main setting.
RtkStatus classifySolution(const PerBand<SvSet>& fixed, const PerBand<SvSet>& floating, SvSet used,
                           int kinematicsModel);

/// The status of the epoch at `time`. The float carriers in `excluded` do not count.
RtkStatus solutionStatus(const RtkFilter& filter, WeekMs time, const PerBand<SvSet>& excluded, int kinematicsModel);

}  // namespace plotvista::engine
