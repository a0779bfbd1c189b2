#pragma once

#include "engine/common/records/dynamics_model.h"

namespace plotvista::engine {

// Values of `FilterTuning::ambiguityFixingStrategy`. Any other fixes L2 only.
inline constexpr int kBothBandsTogether = 0;
inline constexpr int kL1AfterL2 = 1;

/// The row of the `ClockTable` with which every epoch finds the clock anew.
inline constexpr int kUnpredictedClock = 0;

/// How the post-fit test treats one kind of observation.
struct IsolationSettings {
  int maxIsolated = 3;           ///< The most observations that it may throw out; negative: no test.
  float thresholdInflation = 1;  ///< Its square multiplies the chi-square threshold.
};

/// What the RTK filter takes from the settings. Lengths are metres and times seconds, unless noted.
struct FilterTuning {
  DynamicsModel kinematicModel = DynamicsModel::Adaptive;
  int clockModel = kUnpredictedClock;  ///< A row of the `ClockTable`.
  int ambiguityFixingStrategy = kBothBandsTogether;
  bool josephUpdate = false;
  IsolationSettings outlierIsolation = {3, 2.0F};  ///< Code.
  IsolationSettings slipIsolation = {3, 0.5F};     ///< Carrier.

  bool ionosphereEstimation = true;  ///< The setting gives the start; the baseline's length then switches it.
  bool ionosphereForCode = true;
  double ionoPpmFactor = 1.5;  ///< The ionosphere's sigma in millionths of the baseline.
  bool ppmByElevation = true;
  double ionoCorrelationTime = 1.0;

  bool troposphereEstimation = true;  ///< Switched like `ionosphereEstimation`, and by the height difference.
  bool troposphereForCode = true;
  double troposphereSigma = 0;  ///< Cycles; see `updateTropoScale`.
  double tropoLengthPpm = 0.05;
  double tropoAltitudePpm = 40.0;
  double tropoCorrelationTime = 10.0;

  bool codeBiasEstimation = true;
  double codeBiasSigma = 10.0;
  double codeBiasDrift = 1e-6;

  bool phaseCenterEstimation = false;
  double phaseCenterOffset = 0;
  double phaseCenterSigma = 0.005;
  double phaseCenterDrift = 1e-10;

  // Cycles per second.
  double ambiguityDrift = 1e-10;          ///< Of each ambiguity on its own.
  double commonAmbiguityDrift = 10.0;     ///< Of all ambiguities of a band together.
  double gloCommonAmbiguityDrift = 1e-5;  ///< Of a band's GLONASS ambiguities together.

  double extraBaselineLength = 0;  ///< Added in quadrature wherever an error grows with the baseline.
  bool sbasHalfCycles = false;     ///< The fixed L1 integers of SBAS satellites count half cycles.
};

}  // namespace plotvista::engine
