#include "engine/rtk/observe/continuity.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

constexpr int kSbfSamples = 60;
constexpr double kSbfJump = 0.25;  ///< L1 cycles.

template <typename Epoch>
void remember(SvArray<ContinuityCounters>& counters, const Epoch& epoch, Band band) {
  for (const SvIndex sv : epoch.sets.carrier[band]) {
    const auto& signal = epoch.satellites[sv].signal[band];
    counters[sv] = {signal.slipCount, signal.warnCount};
  }
}

template <typename Epoch>
void collectChanges(const SvArray<ContinuityCounters>& counters, const Epoch& epoch, Band band, SvSet satellites,
                    ContinuityChanges& changes) {
  for (const SvIndex sv : satellites) {
    const auto& signal = epoch.satellites[sv].signal[band];
    if (signal.warnCount != counters[sv].warnCount) changes.slipWarnings.Set(sv);
    if (signal.slipCount != counters[sv].slipCount) changes.lossesOfLock.Set(sv);
  }
}

}  // namespace

ContinuityChanges continuityChanges(const ContinuityMemory& memory, const BaseEpoch& base, const RoverEpoch& rover,
                                    Band band, SvSet satellites) {
  ContinuityChanges changes;
  collectChanges(memory.base[band], base, band, satellites, changes);
  collectChanges(memory.rover[band], rover, band, satellites, changes);
  return changes;
}

void rememberContinuity(ContinuityMemory& memory, const BaseEpoch& base, const RoverEpoch& rover, Band band) {
  remember(memory.base[band], base, band);
  remember(memory.rover[band], rover, band);
}

void SbfFilter::sbfUpdate(SvIndex sv, double value) {
  Entry& entry = entries_[sv];
  if (entry.count > 0 && std::abs(entry.last - value) >= kSbfJump) return ResetSv(sv);
  entry.last = value;
  entry.count = std::min(entry.count + 1, kSbfSamples);
  entry.mean += (value - entry.mean) / entry.count;
}

void SbfFilter::ResetSv(SvIndex sv) {
  if (entries_[sv].count == 0) return;
  entries_[sv] = {};
  log_.Print("[sbf reset : %d]\n", sv.DisplayNumber());
}

std::optional<double> SbfFilter::Mean(SvIndex sv) const {
  return entries_[sv].count > 0 ? std::optional(entries_[sv].mean) : std::nullopt;
}

}  // namespace plotvista::engine
