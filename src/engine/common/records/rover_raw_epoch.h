#pragma once

#include <cstdint>

#include "base/bounded_vector.h"
#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/satellites.h"
#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

/// The receiver's warning byte of one signal.
struct SignalWarnings {
  std::uint8_t bits = 0;

  constexpr bool LossOfLock() const { return (bits & 0x80) != 0; }
  constexpr void SetLossOfLock() { bits |= 0x80; }
  constexpr bool PossibleSlip() const { return (bits & 0x40) != 0; }
  /// 0 (good) to 3; above 0 the code gets less weight.
  constexpr int CodeQuality() const { return bits >> 3 & 3; }
  /// The carrier's ambiguity must not be fixed.
  constexpr bool QuestionablePhase() const { return (bits & 0x04) != 0; }
};

/// One signal as the receiver measured it.
struct RawSignal {
  double travelTime = 0;           ///< The pseudorange in seconds; 0: none.
  double carrierPhase = 0;         ///< Cycles, growing with the range; 0: none.
  double smoothingCorrection = 0;  ///< Metres, to subtract from the pseudorange.
  int smoothingCount = 0;          ///< Seconds of unbroken lock, up to 255: the engine's lock count.
  int snr = 0;                     ///< dB-Hz; 0: not reported.
  SignalWarnings warnings;
  std::uint8_t polarity = 0;
};

/// Stands for the issue of data where no ephemeris served.
inline constexpr int kNoIssue = -1;

/// A satellite's orbit and clock at one instant.
struct SatelliteState {
  Vector3 position;        ///< Metres; all 0 without an ephemeris.
  Vector3 velocity;        ///< m/s
  double clockOffset = 0;  ///< Seconds.
  double groupDelay = 0;   ///< Seconds, on L1; not contained in the clock offset.
  int issue = kNoIssue;    ///< Of the ephemeris used.
  int quality = 0;         ///< The broadcast accuracy figure (URA); 0 for GLONASS.
};

struct RoverSatMeasurement {
  SvNumber number;
  int elevationDegrees = 0;  ///< As the receiver sent it; negative below the horizon.
  int azimuthDegrees = 0;    ///< Twice the value that the receiver sends.
  SatelliteState state;      ///< At the time of transmission.
  RawSignal ca;
  RawSignal l1p;
  RawSignal l2p;

  // Both counters are advanced when the epoch is queued, so that an event in an epoch that is later dropped still
  // shows as a change. They wrap.
  PerBand<std::uint8_t> slipCount;  ///< Epochs so far with a loss of lock, on C/A and on L2 P.
  PerBand<std::uint8_t> warnCount;  ///< Epochs so far with a possible slip.
};

/// One epoch of the receiver, as the data source queues it for the position filter, the RTK core and the base station.
struct RoverRawEpoch {
  static constexpr int kMaxSatellites = 24;

  GpsTime time;           ///< The week is -1 until an ephemeris has told it.
  Vector3 position;       ///< The receiver's own solution, metres.
  Vector3 velocity;       ///< m/s
  double clockDrift = 0;  ///< m/s
  BoundedVector<RoverSatMeasurement, kMaxSatellites> satellites;
};

}  // namespace plotvista::engine
