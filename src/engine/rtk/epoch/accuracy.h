#pragma once

#include "engine/rtk/epoch/epoch_work.h"
#include "engine/rtk/epoch/rtk_context.h"

namespace plotvista::engine {

/// The least 3-D sigma that a result may claim, metres. On the move it follows the status; a static result improves
/// with its epochs towards 0.5 mm + 0.1 ppm of the baseline.
double accuracyFloor(const RtkEpochResult& result, bool kinematic);

/// The filter's variances rest on pessimistic weights. Scales those of the solution block, which is otherwise complete,
/// to what the residuals show, and gives the velocity the variance of a difference of carriers.
void scaleAccuracy(RtkContext& context, EpochWork& work);

}  // namespace plotvista::engine
