#pragma once

#include "engine/rtk/epoch/epoch_work.h"
#include "engine/rtk/epoch/rtk_context.h"

// The checks by which the core finds that it has gone astray. Each resets it as far as the fault demands; the epoch
// goes on and gives a solution all the same.

namespace plotvista::engine {

/// After the updates: the position's sigma, and its growth since the last epoch. Notes the sigma in the work.
void checkPositionSigma(RtkContext& context, EpochWork& work);

/// After the search: searches that keep failing, and a fix that rests on one or two satellites.
void checkHealth(RtkContext& context, const EpochWork& work);

/// With the epoch's `updateStatistics`: carrier residuals or ionosphere states so large that a fix must be wrong.
void checkResiduals(RtkContext& context);

}  // namespace plotvista::engine
