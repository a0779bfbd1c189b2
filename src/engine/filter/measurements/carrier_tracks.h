#pragma once

#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/log/engine_log.h"
#include "engine/filter/core/measurement_update.h"
#include "engine/filter/satellite_table.h"
#include "engine/orbits/ephemeris/ephemeris_container.h"

namespace plotvista::engine {

/// Follows each satellite's carrier from one epoch to the next, across changes of its ephemeris and the receiver's
/// clock jumps of whole milliseconds. A track ends at a loss of lock and with any epoch that lacks the carrier.
class KfpCarrierTracks {
 public:
  using Measurements = BoundedVector<KfpMeasurement, RoverRawEpoch::kMaxSatellites>;

  /// With `slipIsLossOfLock` a suspected slip ends a track too; otherwise it only costs weight.
  KfpCarrierTracks(const EphemerisContainer& ephemerides, bool slipIsLossOfLock, EngineLog log)
      : ephemerides_(ephemerides), slipIsLossOfLock_(slipIsLossOfLock), log_(log) {}

  /// Takes every epoch, and gives the change of each carrier that the last one had too.
  Measurements KfpPrepareCarrier(const KfpSvTable& table);
  void ClearTracks() { tracks_.clear(); }

 private:
  struct KfpCarrierTrack {
    SvNumber number;
    double range = 0;  ///< Observed minus computed, m.
    int issue = kNoIssue;
    bool questionable = false;  ///< It may jump by half a cycle when that ends.
  };

  std::optional<double> KfpCarrierDelta(const KfpSvTable& table, const KfpSvRecord& record, double range,
                                        double interval) const;
  bool RepairClockJump(Measurements& deltas) const;

  const EphemerisContainer& ephemerides_;
  bool slipIsLossOfLock_;
  EngineLog log_;
  std::optional<double> lastTime_;
  BoundedVector<KfpCarrierTrack, RoverRawEpoch::kMaxSatellites> tracks_;
};

}  // namespace plotvista::engine
