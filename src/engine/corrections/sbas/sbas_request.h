#pragma once

#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/records/rover_raw_epoch.h"
#include "engine/orbits/geodesy/coordinates.h"

// What the position filter asks of SBAS for one epoch, and what it gets.

namespace plotvista::engine {

struct SbasSatelliteRequest {
  SvIndex sv;
  int issue = kNoIssue;  ///< Of the ephemeris in use.
  AzimuthElevation direction;
  Vector3 lineOfSight;  ///< Unit vector from the satellite to the receiver.
};

struct SbasRequest {
  GpsTime time;
  Llh receiver;
  BoundedVector<SbasSatelliteRequest, RoverRawEpoch::kMaxSatellites> satellites;
};

/// Metres to add to one satellite's pseudorange.
struct SbasCorrection {
  std::optional<double> fast;
  std::optional<double> longTerm;    ///< Orbit and clock.
  std::optional<double> ionosphere;  ///< The slant delay on L1, negated.
  /// Brings `fast` and `longTerm` of a lesser geostationary satellite onto the time scale of the best one.
  double interGeoBias = 0;
  double variance = 0;  ///< Of the sum, square metres.

  int issue = kNoIssue;         ///< Of the ephemeris that `longTerm` corrects.
  bool recomputeOrbit = false;  ///< `longTerm` is for another ephemeris than the one in use.
  bool doNotUse = false;        ///< SBAS warns of the satellite.

  bool Any() const { return fast || longTerm || ionosphere; }
};

/// One for each satellite of the request, in its order. Those after the 14th are empty.
using SbasCorrections = BoundedVector<SbasCorrection, RoverRawEpoch::kMaxSatellites>;

}  // namespace plotvista::engine
