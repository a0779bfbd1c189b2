#include "receiver/internal/measurement_epoch.h"

#include <algorithm>

namespace plotvista {

bool TooFewSatellitesForRecording(const MeasurementEpoch& epoch, std::int64_t seconds) {
  constexpr int kFewestLocked = 5;
  constexpr std::int64_t kLongestCount = 255;
  const auto isLocked = [unbroken = std::min(seconds, kLongestCount)](const Measurement& measurement) {
    const int count = measurement.signal.smoothing.count;  // 0 also from a receiver that does not count.
    return (count == 0 || count >= unbroken) &&
           !measurement.signal.warning.HasAny({SignalWarning::PossibleSlip, SignalWarning::LossOfLock});
  };
  return std::ranges::count_if(epoch.measurements, isLocked) < kFewestLocked;
}

}  // namespace plotvista
