#pragma once

#include <array>

#include "base/bounded_vector.h"
#include "base/flags.h"
#include "engine/common/numeric/constants.h"
#include "engine/common/records/rover_raw_epoch.h"
#include "engine/filter/core/state.h"
#include "engine/orbits/geodesy/coordinates.h"

namespace plotvista::engine {

/// What a satellite's total correction is made of.
enum class KfpCorrection {
  Klobuchar = 1,
  Troposphere = 2,
  Dgps = 4,
  SbasIonosphere = 8,
  SbasFast = 16,
  SbasLongTerm = 32,
};
using KfpCorrections = Flags<KfpCorrection>;
inline constexpr KfpCorrections kSbasOrbitAndClock{KfpCorrection::SbasFast, KfpCorrection::SbasLongTerm};
inline constexpr KfpCorrections kAllSbasCorrections = kSbasOrbitAndClock | KfpCorrection::SbasIonosphere;

/// Modelled delays along one line of sight, in metres.
struct SlantDelays {
  double ionosphere = 0;
  double troposphere = 0;

  double Total() const { return ionosphere + troposphere; }
};

/// A satellite as the receiver sees it by one ephemeris.
struct SatelliteGeometry {
  Vector3 lineOfSight;  ///< Unit vector from the satellite to the receiver.
  double range = 0;     ///< With the earth's rotation, m.
  double clock = 0;     ///< The satellite's, for L1, m.

  /// The code or carrier range that a perfect receiver in a vacuum would measure.
  double Expected() const { return range - clock; }
};

SatelliteGeometry ComputeLineOfSight(const SatelliteState& satellite, const Vector3& receiver);

/// A satellite that the filter uses in this epoch.
struct KfpSvRecord {
  SvNumber number;
  RawSignal signal;
  int reportedElevationDegrees = 0;
  SatelliteState state;  ///< The epoch's, unless a correction goes with another ephemeris.
  SatelliteGeometry geometry;
  AzimuthElevation direction;
  SlantDelays delays;
  double delayRate = 0;   ///< Of troposphere minus ionosphere, which is what the carrier sees; m/s.
  double correction = 0;  ///< To subtract from the code, m.
  KfpCorrections flags;

  /// The correction becomes the modelled delays.
  void UseModels();
};

/// The satellites of one epoch with their corrections.
struct KfpSvTable {
  GpsTime time;
  Vector3 receiver;  ///< The projected position.
  BoundedVector<KfpSvRecord, RoverRawEpoch::kMaxSatellites> records;

  int station = -1;  ///< Of DGPS corrections.
  double age = 0;    ///< Of the corrections, s.
  /// The scatter of the DGPS corrections about the models, m^2: what a satellite without one is uncertain by.
  double dgpsVariance = 0;

  const KfpSvRecord* Find(SvNumber number) const;
  /// When the satellite sent what this epoch received.
  GpsTime TransmitTime(const KfpSvRecord& record) const { return time.Minus(record.signal.travelTime); }
  /// Puts the record on another ephemeris.
  void SetOrbit(KfpSvRecord& record, const SatelliteState& state) const;
};

}  // namespace plotvista::engine
