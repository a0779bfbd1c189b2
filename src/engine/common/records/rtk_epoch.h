#pragma once

#include <cstdint>
#include <utility>

#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/sv_set.h"
#include "engine/common/numeric/vector3.h"
#include "engine/common/records/dynamics_model.h"
#include "engine/common/records/rover_raw_epoch.h"
#include "engine/common/records/satellite_records.h"

namespace plotvista::engine {

/// The carrier status of a signal whose source says nothing about it.
inline constexpr std::uint8_t kDefaultCarrierStatus = 128;

/// The satellites whose observations are usable, by kind and band.
struct ObservationSets {
  PerBand<SvSet> code;
  PerBand<SvSet> carrier;

  constexpr SvSet Any() const { return code.l1 | code.l2 | carrier.l1 | carrier.l2; }
  constexpr void Remove(SvSet satellites) {
    for (const Band band : kBands) {
      code[band] -= satellites;
      carrier[band] -= satellites;
    }
  }
};

/// Code and carrier have the satellite's clock taken out.
struct RoverSignal {
  double code = 0;             ///< Metres.
  double carrier = 0;          ///< Cycles.
  double codeCorrection = 0;   ///< The receiver's smoothing correction: metres to subtract from the code.
  int lockCount = 0;           ///< The receiver's smoothing count.
  int snr = 0;                 ///< dB-Hz; 0: not reported.
  std::uint8_t slipCount = 0;  ///< Changes when the receiver has lost lock.
  std::uint8_t warnCount = 0;  ///< Changes when the receiver suspects a slip.
  std::uint8_t carrierStatus = kDefaultCarrierStatus;  ///< 0: the carrier is not usable.
  SignalWarnings flags;
};

struct RoverSatellite {
  SvIndex sv;
  PerBand<RoverSignal> signal;
  double azimuth = 0;    ///< Radians.
  double elevation = 0;  ///< Radians.
  Vector3 satPosition;   ///< At the time of transmission.

  // Filled by the RTK core.
  Vector3 lineOfSight;    ///< Unit vector.
  double range = 0;       ///< Geometric range plus modelled troposphere, metres.
  double wetMapping = 0;  ///< Slant over zenith wet delay.
  double wetTropo = 0;    ///< Slant wet delay, metres.
};

/// The rover's half of an RTK epoch.
struct RoverEpoch {
  WeekMs time = 0;
  SatelliteRecords<RoverSatellite> satellites;
  ObservationSets sets;
};

/// Once the base epoch has been checked, code and carrier are observed minus computed: range, earth rotation and
/// satellite clock are taken out; group delay and troposphere are not.
struct BaseSignal {
  double code = 0;             ///< Metres.
  double carrier = 0;          ///< Cycles.
  std::uint8_t slipCount = 0;  ///< Changes when the base has lost continuity.
  std::uint8_t warnCount = 0;  ///< Changes when the base suspects a slip.
  std::uint8_t lockIndicator = kDefaultCarrierStatus;
  bool slipped = false;  ///< In this epoch.
};

struct BaseSatellite {
  SvIndex sv;
  PerBand<BaseSignal> signal;
  int issue = kNoIssue;  ///< Of the ephemeris with which the observations were reduced.

  // Filled by the RTK core.
  double geometry = 0;  ///< What remains to be modelled of the range: the troposphere, metres.
  double wetTropo = 0;  ///< Slant wet delay, metres.
};

/// A station may correct its coordinates by so many metres. Beyond that another one has taken over, even under the same
/// id: many stations call themselves 0.
inline constexpr double kLongestBaseCorrection = 10;

/// The base station's half of an RTK epoch.
struct BaseEpoch {
  WeekMs time = 0;
  Vector3 stationPosition;  ///< With which the observations were reduced.
  SatelliteRecords<BaseSatellite> satellites;
  ObservationSets sets;

  /// Keeps the time and the position.
  void Clear() {
    satellites.Clear();
    sets = {};
  }

  /// A copy whose modelled terms start at 0 again.
  void CopyFrom(const BaseEpoch& source) {
    *this = source;
    for (BaseSatellite& satellite : satellites) satellite.geometry = satellite.wetTropo = 0;
  }
};

enum class NetworkKind {
  None,
  Fkp,  ///< Area correction parameters.
  Mac,  ///< Master and auxiliary stations.
};

/// A reference network's corrections for the rover's place, in metres.
struct NetworkCorrectionBlock {
  NetworkKind kind = NetworkKind::None;
  SvSet allSet;
  SvSet ionoSet;  ///< The members of `allSet` with an ionospheric correction.
  SvSet geoSet;   ///< Those with a geometric correction.
  SvArray<double> iono;
  SvArray<double> geo;
};

/// What the RTK core processes: a base and a rover epoch of the same time.
struct RtkEpoch {
  BaseEpoch base;
  RoverEpoch rover;
  NetworkCorrectionBlock network;
  int baseId = 0;
  DynamicsModel dynamics = DynamicsModel::Walking;  ///< As estimated; the adaptive model follows it.
  bool roverOnly = false;                           ///< The base half is empty on purpose.

  bool IsComplete() const { return !rover.satellites.Empty() && (roverOnly || !base.satellites.Empty()); }

  /// Makes a rover epoch pass for a pair.
  void MirrorRoverHeaderToBase() {
    base.Clear();
    base.time = rover.time;
    roverOnly = true;
  }
};

/// Holds one pair back, to give fast RTK its latency. A newer pair replaces the one that waits.
class RtkEpochQueue {
 public:
  void Push(const RtkEpoch& pair) {
    pair_ = pair;
    waiting_ = true;
  }

  /// Null when no pair waits. The pair stays valid until the next push.
  const RtkEpoch* Front() const { return waiting_ ? &pair_ : nullptr; }
  const RtkEpoch* Pop() { return std::exchange(waiting_, false) ? &pair_ : nullptr; }

 private:
  RtkEpoch pair_;
  bool waiting_ = false;
};

}  // namespace plotvista::engine
