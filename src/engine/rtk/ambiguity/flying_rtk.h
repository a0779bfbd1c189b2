#pragma once

#include "engine/rtk/ambiguity/float_ambiguities.h"

namespace plotvista::engine {

/// Gives a position between float and fixed quality while nothing can be fixed: it feeds the filter's contrast smoother
/// with the weighted mean step from the float baseline to the plausible candidates within half a metre.
void flyingRtkUpdate(const CandidateList& candidates, const FloatAmbiguities& floats, RtkFilter& filter);

}  // namespace plotvista::engine
