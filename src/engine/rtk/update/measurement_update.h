#pragma once

#include "engine/rtk/filter/rtk_filter.h"
#include "engine/rtk/update/observation.h"

namespace plotvista::engine {

struct UpdateResult {
  int accepted = 0;       ///< Satellites; 0 when there were none or a fault could not be isolated.
  bool singular = false;  ///< The filter is beyond repair and must be reset.
  /// Metres by which the clock state was moved ahead of the Kalman step. The caller adds them to its clock term before
  /// it reduces the next batch, also when nothing was accepted.
  double clockTerm = 0;
};

// The four updates of an epoch, in the order in which they run. Each starts the states that it needs, takes out
// whole-millisecond jumps and the common clock offset, screens the observations and makes one Kalman step. Its rows,
// residuals and degrees of freedom stay in the filter's block of that kind. An empty batch changes nothing.

UpdateResult updateCodeCA(RtkFilter& filter, const ObservationBatch& batch);
UpdateResult updateCarrierL1(RtkFilter& filter, const ObservationBatch& batch);
UpdateResult updateCodeP(RtkFilter& filter, const ObservationBatch& batch);
UpdateResult updateCarrierL2(RtkFilter& filter, const ObservationBatch& batch);

}  // namespace plotvista::engine
