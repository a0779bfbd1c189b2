#pragma once

#include "base/bounded_vector.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/vector3.h"
#include "engine/common/records/satellite_records.h"

namespace plotvista::engine {

/// One single difference, rover minus base. "Reduced" means less the modelled range and the receiver clock term, both
/// as they stand when the update is called.
struct Observation {
  SvIndex sv;
  /// Reduced: a code in metres; a carrier in L1 cycles, and less its `fixedPart`. On L2 it is the combination
  /// L2 - alpha * L1, with the fixed part taken out of each.
  double value = 0;
  double variance = 0;  ///< L1 cycles^2, for a code too.

  // The coefficients of baseline, clock and troposphere. A combination of both bands scales all three.
  Vector3 lineOfSight;  ///< From the satellite to the rover.
  double clock = 1;
  double tropoMapping = 0;

  // For a carrier, to start its ambiguity.
  double code = 0;       ///< Reduced, metres.
  double l2Carrier = 0;  ///< L2 only: reduced, in L2 cycles, and not combined.

  double alpha = 0;  ///< L2 only.
};

/// All observations of one kind in an epoch.
struct ObservationBatch {
  WeekMs time = 0;
  BoundedVector<Observation, kMaxEpochSatellites> observations;  ///< By ascending satellite.
  SvSet suspects;                                                ///< These are rejected whatever their residual.
  bool startAmbiguities = true;  ///< Otherwise a carrier without an ambiguity is left out.
  /// When above 0 it multiplies the variances and the test's threshold, except on L2 carriers.
  double varianceScale = 0;
};

}  // namespace plotvista::engine
