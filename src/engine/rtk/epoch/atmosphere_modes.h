#pragma once

#include "engine/rtk/epoch/epoch_work.h"
#include "engine/rtk/epoch/rtk_context.h"

// The atmosphere differs between base and rover the more, the farther apart they are. The filter estimates it only
// where that matters; each switch has a hysteresis.

namespace plotvista::engine {

/// Switches the ionosphere states and the long-baseline mode by the baseline's length.
void updateIonoMode(RtkFilter& filter, double lengthKm, const RtkWorkingSettings& settings);

/// Switches the troposphere state by the length and the height difference in metres, and sets its sigma.
void updateTropoMode(RtkFilter& filter, double lengthKm, double heightDifference, const RtkWorkingSettings& settings);

/// The ionosphere's sigma in millionths of the baseline, for a vertical delay in metres: within 0.1 to 10. `rule` is
/// `Extra::IonospherePpmRule`.
double ionospherePpmFor(double verticalDelay, double rule);

/// Sets both modes, takes the broadcast model's ionosphere out of the observations, and lets the size of that model
/// tell how much may be left.
void modelAtmosphere(RtkContext& context, EpochWork& work);

}  // namespace plotvista::engine
