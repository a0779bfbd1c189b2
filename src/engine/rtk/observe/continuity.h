#pragma once

#include <cstdint>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/records/rtk_epoch.h"

namespace plotvista::engine {

/// A signal's two event counters, as its receiver last gave them.
struct ContinuityCounters {
  std::uint8_t slipCount = 0;
  std::uint8_t warnCount = 0;
};

/// What the next epoch is compared with.
struct ContinuityMemory {
  static constexpr double kNoDegradationReference = 999.0;

  std::optional<WeekMs> epochTime;
  PerBand<SvArray<ContinuityCounters>> base;
  PerBand<SvArray<ContinuityCounters>> rover;
  double degradationReference = kNoDegradationReference;  ///< The position's sigma, metres.
};

struct ContinuityChanges {
  SvSet slipWarnings;
  SvSet lossesOfLock;
};

/// Those of `satellites` whose counters have changed, at the base or at the rover. Both epochs have their records.
ContinuityChanges continuityChanges(const ContinuityMemory& memory, const BaseEpoch& base, const RoverEpoch& rover,
                                    Band band, SvSet satellites);
/// Keeps the counters of the satellites in each epoch's carrier set.
void rememberContinuity(ContinuityMemory& memory, const BaseEpoch& base, const RoverEpoch& rover, Band band);

/// The running mean of each satellite's geometry-free carrier, in L1 cycles. A jump starts it again, and is logged.
class SbfFilter {
 public:
  explicit SbfFilter(EngineLog log) : log_(log) {}

  void sbfUpdate(SvIndex sv, double value);
  void ResetSv(SvIndex sv);
  std::optional<double> Mean(SvIndex sv) const;

 private:
  struct Entry {
    double mean = 0;
    double last = 0;
    int count = 0;
  };

  EngineLog log_;
  SvArray<Entry> entries_;
};

}  // namespace plotvista::engine
