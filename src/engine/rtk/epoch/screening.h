#pragma once

#include "engine/rtk/epoch/epoch_work.h"
#include "engine/rtk/epoch/rtk_context.h"
#include "engine/rtk/filter/time_update.h"

namespace plotvista::engine {

/// Takes out the SBAS satellites whose orbits have not proved steady enough for ranging.
void screenSbasSatellites(RtkContext& context, EpochWork& work);

/// Applies the elevation mask, and follows the quality of the reception: weak signals can raise the critical ratio.
void screenElevations(RtkContext& context, EpochWork& work);

/// Decides which carriers enter the epoch and which are doubtful, and drops the ambiguities of those that have lost
/// lock. The log gives each decision a code: "pl" no carrier status, "qu" questionable, "cs" perhaps slipped, "snr"
/// weak, "lc" lock lost.
CarrierFlags screenCarriers(RtkContext& context, EpochWork& work);

}  // namespace plotvista::engine
