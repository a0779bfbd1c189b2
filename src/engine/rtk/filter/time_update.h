#pragma once

#include <optional>

#include "engine/rtk/filter/rtk_filter.h"

namespace plotvista::engine {

/// What the carrier screening has found in the new epoch.
struct CarrierFlags {
  PerBand<SvSet> carriers;      ///< In use.
  PerBand<SvSet> warnings;      ///< Weak or doubtful: loosened by 4 cycles^2 a second, and released when fixed.
  PerBand<SvSet> slipWarnings;  ///< Perhaps slipped: loosened by 0.25 cycles^2, and released when fixed.
  bool youngLocks = false;      ///< Most signals have only just been acquired.
};

struct Projection {
  BaselineAndClock predicted;      ///< Where this epoch's observations must be linearised.
  double maxPositionVariance = 0;  ///< Cycles^2.
};

/// Carries the filter from its last epoch to `time`: retires old states, releases fixes that cannot stand, and adds
/// the process noise. `localAxes` are from `ComputeRotation` at the rover. Call it once in every epoch, before the
/// updates.
///
/// Nothing is projected in the first epoch after a full reset, or when the time has not changed.
std::optional<Projection> timeUpdate(RtkFilter& filter, const Matrix3& localAxes, WeekMs time,
                                     const CarrierFlags& flags);

/// Starts velocity and clock velocity again, where the filter has them: after the position was initialised anew.
void resetMotionStates(RtkFilter& filter, const Matrix3& localAxes);

}  // namespace plotvista::engine
