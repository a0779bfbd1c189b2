#pragma once

#include "engine/common/records/results.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/rtk/epoch/rtk_context.h"

namespace plotvista::engine {

/// Takes one pair of epochs through the RTK core, without touching the heap. It works on copies of the observations,
/// and applies the receiver's code smoothing corrections itself where the settings ask for them.
///
/// Before the call the host lets the adaptive model follow the pair's dynamics (`RtkFilter::setAdapt`), and resets the
/// core when the base station is another. The result is not valid when the baseline could not be started or the filter
/// had to be given up; with a valid one, `context.baseline.frame` stands at the solution.
RtkEpochResult processRtkEpoch(RtkContext& context, const RtkEpoch& epoch);

}  // namespace plotvista::engine
