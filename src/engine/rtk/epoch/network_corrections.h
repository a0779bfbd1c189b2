#pragma once

#include "engine/rtk/epoch/epoch_work.h"
#include "engine/rtk/epoch/rtk_context.h"

namespace plotvista::engine {

/// Corrects the rover's GPS observations, before they are differenced, by what a reference network knows: its
/// ionosphere replaces the broadcast model's. A correction that is implausible for the baseline's length is limited
/// (ionosphere) or dropped (geometry). Satellites without a usable correction are marked in the filter's scale table.
///
/// A block of fewer than five satellites is ignored, and so is any on a long baseline.
void applyNetworkCorrections(RtkContext& context, const NetworkCorrectionBlock& network, EpochWork& work);

}  // namespace plotvista::engine
