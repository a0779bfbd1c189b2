#include "receiver/internal/measurement_epoch.h"

#include <algorithm>

namespace plotvista {

bool TooFewSatellitesForRecording(const MeasurementEpoch& epoch) {
  constexpr int kFewestLocked = 5;
  const auto isLocked = [](const Measurement& measurement) {
    return !measurement.signal.warning.HasAny({SignalWarning::PossibleSlip, SignalWarning::LossOfLock});
  };
  return std::ranges::count_if(epoch.measurements, isLocked) < kFewestLocked;
}

}  // namespace plotvista
