#pragma once

#include <array>
#include <optional>

#include "tools/sky/ephemeris.h"
#include "tools/sky/epoch.h"

namespace plotvista::sky {

/// Follows how long each satellite's carrier has been held, which receivers report but RINEX leaves out.
/// An arc ends at a loss-of-lock flag and at an epoch without the phase; one that is there in the first epoch counts as
/// long locked. One missing epoch, or 15 s of them, were only lost on their way into the file. A longer gap ends every
/// arc, flagged or not: slips of a few cycles on all satellites at once can pass the engine's tests and give a wrong
/// fix.
class LockTracker {
 public:
  /// Takes every epoch, in order.
  void Update(const Epoch& epoch);

  /// At the last epoch: zero when the arc began in it, nothing without a phase.
  std::optional<Millis> LockTime(int prn) const;

 private:
  std::array<std::optional<Instant>, kGpsSatelliteCount + 1> arcStarts_;  // by PRN
  std::optional<Instant> lastTime_;
  std::optional<Millis> lastInterval_;
};

}  // namespace plotvista::sky
