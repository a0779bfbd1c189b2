#include "receiver/internal/measurement_epoch.h"

#include <algorithm>

namespace plotvista {

bool TooFewSatellitesForRecording(const MeasurementEpoch& epoch, std::int64_t seconds) {
  constexpr int kFewestLocked = 5;
  constexpr std::int64_t kLongestCount = 255;
  const auto isLocked = [unbroken = std::min(seconds, kLongestCount)](const Measurement& measurement) {
    return measurement.signal.smoothing.count >= unbroken &&
           !measurement.signal.warning.HasAny({SignalWarning::PossibleSlip, SignalWarning::LossOfLock});
  };
  return std::ranges::count_if(epoch.measurements, isLocked) < kFewestLocked;
}

}  // namespace plotvista
