#pragma once

#include "engine/rtk/epoch/epoch_work.h"
#include "engine/rtk/epoch/rtk_context.h"

namespace plotvista::engine {

/// What the health statistic says the measurement variances should be multiplied by; 0: leave them.
struct NoiseFactors {
  PerBand<double> code;
  double carrierL1 = 0;
};

/// All 0 unless the settings ask for adaptation.
NoiseFactors adaptiveNoiseFactors(const RtkContext& context);

/// Forms the single differences, reduces and weights them, and runs the updates that the settings ask for: L1 code, L1
/// carrier, L2 code, L2 carrier. Their counts go into the solution block. False when the filter has turned singular.
bool updateWithMeasurements(RtkContext& context, EpochWork& work);

}  // namespace plotvista::engine
