#pragma once

#include "engine/rtk/ambiguity/float_ambiguities.h"
#include "engine/rtk/ambiguity/search_rules.h"

// In Arrow operation both antennas sit on one rigid body: the baseline has a known length and a limited slope.
// `up` is the local vertical, an ECEF unit vector.

namespace plotvista::engine {

/// Pulls the baseline of `estimate` towards the horizon, then by iteration towards the known length, as if both had
/// been observed. False when the length was not reached; the first step then stays in the estimate.
bool arrowBlockAdjustment(const RtkFilter& filter, const ArrowSettings& arrow, const ExtraParams& extra,
                          const Vector3& up, StateEstimate& estimate);

/// The two best candidates whose baselines have the right length and slope; null where there are fewer.
struct ArrowScreening {
  const CandidateRecord* first = nullptr;
  const CandidateRecord* second = nullptr;

  /// Takes the place of the search's raw ratio over `critical`. A lone candidate just passes.
  double Ratio(double critical) const;
};

ArrowScreening arrowScreenCandidates(const CandidateList& candidates, const FloatAmbiguities& floats,
                                     const ArrowSettings& arrow, const Vector3& up, EngineLog debugLog);

/// Asks for more agreeing searches the more better candidates the screening has passed over. It has kept one at least.
void applyArrowStability(const CandidateList& candidates, const ArrowScreening& screening, const SuppSettings& supp,
                         const ExtraParams& extra, EngineLog log, StabilityDemand& demand);

}  // namespace plotvista::engine
