#pragma once

#include <cstdint>

#include "base/bounded_vector.h"
#include "engine/common/records/rover_raw_epoch.h"

namespace plotvista::engine {

/// One signal of a base station's own measurements, with the continuity of its carrier.
struct GppObservable {
  double travelTime = 0;       ///< The pseudorange in seconds; 0: none.
  double rangeCorrection = 0;  ///< Metres, to subtract from the pseudorange.
  double carrierPhase = 0;     ///< Cycles, growing with the range; 0: none.
  int snr = 0;                 ///< dB-Hz
  std::int64_t lockMs = 0;     ///< Since the arc began.
  int resetCount = 0;          ///< Arcs begun so far.

  /// Metres; 0: none.
  double Pseudorange() const { return travelTime == 0 ? 0 : travelTime * kSpeedOfLight - rangeCorrection; }
};

struct GppSatellite {
  SvNumber number;
  int elevationDegrees = 0;
  SatelliteState state;
  PerBand<GppObservable> observables;
};

/// An epoch of the unit's own measurements on its way to the RTCM coder.
struct GppEpoch {
  double time = 0;   ///< Seconds of the GPS week.
  Vector3 position;  ///< The receiver's own solution.
  BoundedVector<GppSatellite, RoverRawEpoch::kMaxSatellites> satellites;
};

}  // namespace plotvista::engine
