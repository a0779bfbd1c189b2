#pragma once

#include "engine/common/log/engine_log.h"
#include "engine/common/records/dgps_corrections.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/orbits/ephemeris/ephemeris_container.h"
#include "engine/streams/intake/antenna_calibration.h"

namespace plotvista::engine {

/// Turns the observations of one base epoch into observed minus computed. Each step drops the satellites that have no
/// ephemeris.
class EpochReduction {
 public:
  /// `station` is the antenna's position, and `time` the epoch's, with its week.
  EpochReduction(const EphemerisContainer& ephemerides, const Vector3& station, GpsTime time, EngineLog log)
      : ephemerides_(ephemerides), station_(station), time_(time), log_(log) {}

  /// For ranges that were sent modulo one light-millisecond. The station's clock must be within half of one.
  void RestoreMilliseconds(BaseEpoch& epoch) const;
  /// Takes out range, earth rotation and satellite clock. A satellite without a code is dropped.
  void SubtractRanges(BaseEpoch& epoch) const;
  /// Applies the variation of the antenna's phase centre to the carriers.
  void ApplyAntennaCalibration(BaseEpoch& epoch, const AntennaCalibration& antenna) const;

 private:
  std::optional<SatelliteState> StateOrDrop(BaseEpoch& epoch, SvIndex sv) const;
  double ExpectedRange(const SatelliteState& state) const;

  const EphemerisContainer& ephemerides_;
  Vector3 station_;
  GpsTime time_;
  EngineLog log_;
};

/// The DGPS corrections that a reduced epoch amounts to: its GPS codes, negated.
DgpsCorrectionSet buildType1aRecord(const BaseEpoch& epoch, GpsTime time, int stationId);

}  // namespace plotvista::engine
