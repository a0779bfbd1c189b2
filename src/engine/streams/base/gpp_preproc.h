#pragma once

#include <cstdint>

#include "engine/common/log/engine_log.h"
#include "engine/corrections/rtcm3/gpp_epoch.h"
#include "engine/orbits/ephemeris/ephemeris_container.h"

namespace plotvista::engine {

/// Turns the receiver's epochs into those of a base station, L1 only. It divides each satellite's carrier into arcs
/// without a slip, whose age tells the rovers whether they may keep their ambiguities.
class GppPreproc {
 public:
  GppPreproc(const EphemerisContainer& ephemerides, EngineLog log) : ephemerides_(ephemerides), log_(log) {}

  /// Takes every epoch, in order. A satellite without an ephemeris stays, without observables.
  GppEpoch Preproc(const RoverRawEpoch& record);

 private:
  struct Arc {
    int resetCount = 0;  ///< 0 before the first arc.
    WeekMs lastTime = 0;
    std::int64_t lockMs = 0;
    int smoothingCount = 0;
    double wholeCycles = 0;       ///< Metres: what the carrier led the code by when the arc began, in whole cycles.
    double carrierMinusCode = 0;  ///< Metres, without `wholeCycles`.
  };

  const Arc& FollowArc(const RoverSatMeasurement& satellite, WeekMs time);
  bool ArcIsBroken(const Arc& arc, const RoverSatMeasurement& satellite, int gapMs, double carrierMinusCode) const;
  std::optional<SatelliteState> StateOf(const RoverSatMeasurement& satellite, GpsTime time) const;

  const EphemerisContainer& ephemerides_;
  EngineLog log_;
  SvArray<Arc> arcs_;
};

}  // namespace plotvista::engine
