#pragma once

#include <optional>

#include "engine/rtk/epoch/epoch_work.h"
#include "engine/rtk/epoch/rtk_context.h"

namespace plotvista::engine {

struct CodeBaseline {
  BaselineAndClock estimate;
  double largestResidual = 0;  ///< Metres.
};

/// Baseline and clock by iterated least squares on the differences of the GPS and GLONASS L1 codes of `satellites`,
/// which both epochs have. Outliers are taken out of the set. Nothing with fewer than `minSatellites` good ones.
std::optional<CodeBaseline> solveCodeBaseline(const RoverEpoch& rover, const BaseEpoch& base,
                                              const Vector3& basePosition, int minSatellites, SvSet& satellites,
                                              EngineLog log);

/// Starts the baseline and the filter's position and clock states, unless the baseline is valid: from the codes, from a
/// known baseline that the codes confirm, or in arrow operation from the base itself. False when it stays invalid.
bool initBaseline(RtkContext& context, EpochWork& work);

}  // namespace plotvista::engine
