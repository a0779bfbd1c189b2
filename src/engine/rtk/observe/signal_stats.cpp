#include "engine/rtk/observe/signal_stats.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"

namespace plotvista::engine {
namespace {

constexpr double kWindowSeconds = 100;
constexpr double kSnrElevation = ToRadians(50);
constexpr double kLowElevation = ToRadians(20);
constexpr double kSlipElevation = ToRadians(10);
constexpr double kLowestMeanSnr = 40;
constexpr double kHighestMeanSnr = 55;

struct Mean {
  double sum = 0;
  int count = 0;

  void Add(double value) {
    sum += value;
    ++count;
  }
  double Value() const { return count > 0 ? sum / count : 0; }
};

bool hasSlipped(const RoverSignal& signal, const ContinuityCounters& before) {
  return signal.slipCount != before.slipCount || signal.warnCount != before.warnCount ||
         signal.flags.QuestionablePhase();
}

}  // namespace

SignalStats::Figures SignalStats::signalStatsEpoch(const RoverEpoch& rover) {
  Mean snr;
  Mean slips;
  double lowCount = 0;
  const SvSet tracked = rover.sets.code.l1 & rover.sets.carrier.l1 & kGpsSatellites;
  for (const SvIndex sv : tracked) {
    const double elevation = rover.satellites[sv].elevation;
    const RoverSignal& signal = rover.satellites[sv].signal.l1;
    if (elevation >= kSnrElevation) {
      if (signal.snr == 0) continue;
      snr.Add(signal.snr);
    }
    if (elevation <= kLowElevation) ++lowCount;
    if (elevation >= kSlipElevation) slips.Add(hasSlipped(signal, counters_[sv]) ? 1 : 0);
    counters_[sv] = {signal.slipCount, signal.warnCount};
  }
  return {std::clamp(snr.Value(), kLowestMeanSnr, kHighestMeanSnr), slips.Value(), lowCount};
}

void SignalStats::signalStatsUpdate(const RoverEpoch& rover) {
  const Figures now = signalStatsEpoch(rover);
  double elapsed = ToSeconds(rover.time) - lastSeconds_;
  if (elapsed < 0) elapsed += kSecondsPerWeek;
  lastSeconds_ = ToSeconds(rover.time);

  const double weight = std::min(elapsed / kWindowSeconds, 1.0);
  smoothed_ = {.meanSnr = std::lerp(smoothed_.meanSnr, now.meanSnr, weight),
               .slipRatio = std::max(std::lerp(smoothed_.slipRatio, now.slipRatio, weight), now.slipRatio),
               .lowCount = std::lerp(smoothed_.lowCount, now.lowCount, weight)};
}

}  // namespace plotvista::engine
