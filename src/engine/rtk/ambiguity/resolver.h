#pragma once

#include <cstdint>

#include "engine/rtk/ambiguity/stored_fix.h"
#include "engine/rtk/filter/rtk_filter.h"

namespace plotvista::engine {

/// What the resolver needs to know of the epoch.
struct ResolverEpoch {
  const SvArray<double>& orbitVariance;  ///< Of each single difference, L1 cycles^2.
  double baselineKm = 0;
  double interval = 1;          ///< Seconds between searches.
  std::uint32_t elapsedMs = 0;  ///< Since the last reset.
  double rms = 0;               ///< The baseline's 3-D sigma, metres.
  double dop = 0;
  SvSet highSatellites = {};       ///< Above 20 degrees: preferred as references.
  PerBand<SvSet> youngLocks = {};  ///< Not searched yet.
  PerBand<SvSet> warnings = {};    ///< Not searched in this epoch.
  Matrix3 localAxes = {};          ///< From `ComputeRotation` at the rover.
};

/// The ratios are 0 when no search was completed.
struct Resolution {
  FixOutcome outcome = FixOutcome::NotFixed;
  double rawRatio = 0;  ///< The runner-up's chi-square over the best candidate's.
  double critical = 0;  ///< What the raw ratio must reach.
  double ratio = 0;     ///< Raw over critical, smoothed: from 1 on the test is passed.
};

/// Searches the integers of the float ambiguities, after the epoch's measurement updates. They are fixed once the ratio
/// test has passed and enough searches in a row have agreed; until then the filter's states stay as they are. With
/// `delayedFix` the integers go there instead, for `applyStoredFix`.
///
/// `health` grows while searches fail the ratio test, falls while they pass it, and returns to 0 with a fix.
Resolution resolveAmbiguities(RtkFilter& filter, const RtkWorkingSettings& settings, const ExtraParams& extra,
                              const ResolverEpoch& epoch, double& health, DelayedFixState* delayedFix = nullptr);

}  // namespace plotvista::engine
