#pragma once

#include <span>

#include "engine/common/log/engine_log.h"
#include "engine/common/numeric/constants.h"

// Takes the receiver clocks out of residuals, in metres, before they are screened.

namespace plotvista::engine {

/// To the nearest, and at most a week either way.
int wholeMilliseconds(double metres);

/// Subtracts the jump, of up to 20 ms, that most residuals show, and returns it. A tie goes to the smaller jump, then
/// to the positive one.
int correctMillisecondJumps(std::span<double> residuals);

struct ClockOffset {
  double offset = 0;    ///< Metres.
  double variance = 0;  ///< Of the residuals about it, m^2; (1 km)^2 when it rests on one residual alone.
};

/// Subtracts the residuals' mean from all of them. Those 10 km or more away from it have no part in the mean.
/// There are 1 to `kMaxEpochSatellites` residuals.
ClockOffset clockStearing(std::span<double> residuals, EngineLog log);

}  // namespace plotvista::engine
