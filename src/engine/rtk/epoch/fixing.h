#pragma once

#include "engine/rtk/epoch/epoch_work.h"
#include "engine/rtk/epoch/rtk_context.h"

namespace plotvista::engine {

/// Rules out the carriers that are too low, too young or of an unsettled GLONASS channel, and, where a search is due,
/// resolves the ambiguities of the others or applies the fix that was held back. The solution block has its DOP
/// already. `TooFewCandidates` has been dealt with; `Singular` is for the caller.
FixOutcome fixAmbiguities(RtkContext& context, EpochWork& work);

}  // namespace plotvista::engine
