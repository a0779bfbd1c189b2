#pragma once

#include "engine/common/log/engine_log.h"
#include "engine/corrections/rtcm3/gpp_epoch.h"

namespace plotvista::engine {

/// The least that a satellite must have for a base station to send it.
struct GppMasks {
  int elevationDegrees = 0;
  int gpsSnr = 0;  ///< dB-Hz
  int glonassSnr = 0;
  int sbasSnr = 0;
  int lockSeconds = 0;
  int ura = 0;  ///< The worst broadcast accuracy figure; 0: any.
};

/// Screens a base station's epochs.
class GppGuard {
 public:
  GppGuard(const GppMasks& masks, EngineLog log) : masks_(masks), log_(log) {}

  /// Removes the satellites that fail a mask or have no L1 range, each with a log line.
  void Check(GppEpoch& epoch) const;

 private:
  bool Passes(const GppSatellite& satellite) const;

  GppMasks masks_;
  EngineLog log_;
};

}  // namespace plotvista::engine
