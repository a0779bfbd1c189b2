#pragma once

#include "engine/rtk/filter/filter_tuning.h"
#include "engine/rtk/update/update_gain.h"

// The tests that decide which observations reach the filter. A rejected one leaves the block and is logged.

namespace plotvista::engine {

/// The 99 % quantile of the chi-square distribution, for 1 or more degrees of freedom; beyond 36 it stays at that one.
double chiSquare99(int degreesOfFreedom);

/// Rejects gross errors, `suspects`, and residuals beyond three sigma. When that leaves no more than two, the block
/// loses all its satellites.
void prefitGuard(MeasurementBlock& block, const PackedSymMatrix& covariance, SvSet suspects, ObservationType type,
                 EngineLog log);

struct PostfitRule {
  IsolationSettings isolation;
  int unknowns = kPosClockStates;  ///< That each epoch must determine anew.
  double varianceScale = 0;        ///< Multiplies the threshold when above 0.
};

/// The chi-square test of the whole update. While it fails, the observation that explains most of the misfit is
/// rejected, from the gain too. False when the fault cannot be isolated. Sets the block's degrees of freedom.
bool postfitTest(MeasurementBlock& block, UpdateGain& gain, const PostfitRule& rule, ObservationType type,
                 EngineLog log);

}  // namespace plotvista::engine
