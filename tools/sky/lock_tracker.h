#pragma once

#include <array>
#include <optional>

#include "tools/sky/ephemeris.h"
#include "tools/sky/epoch.h"

namespace plotvista::sky {

/// Follows how long each satellite's carrier has been held, which receivers report but RINEX leaves out.
/// An arc ends at a loss-of-lock flag and at any gap; one that is there in the first epoch counts as long locked.
class LockTracker {
 public:
  /// Takes every epoch, in order.
  void Update(const Epoch& epoch);

  /// At the last epoch: zero when the arc began in it, nothing without code and phase.
  std::optional<Millis> LockTime(int prn) const;

 private:
  std::array<std::optional<Instant>, kGpsSatelliteCount + 1> arcStarts_;  // by PRN
  std::optional<Instant> lastTime_;
  std::optional<Millis> lastInterval_;
};

}  // namespace plotvista::sky
