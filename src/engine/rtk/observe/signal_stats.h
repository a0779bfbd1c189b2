#pragma once

#include "engine/rtk/observe/continuity.h"

namespace plotvista::engine {

/// How good the rover's reception of GPS L1 is, smoothed over 100 s.
class SignalStats {
 public:
  struct Figures {
    double meanSnr = 0;    ///< Of the satellites from 50 degrees up, held within 40 to 55 dB-Hz.
    double slipRatio = 0;  ///< The share of those from 10 degrees up that slipped. It rises at once and falls slowly.
    double lowCount = 0;   ///< Satellites up to 20 degrees.
  };

  void signalStatsUpdate(const RoverEpoch& rover);
  const Figures& Smoothed() const { return smoothed_; }

 private:
  Figures signalStatsEpoch(const RoverEpoch& rover);

  Figures smoothed_;
  double lastSeconds_ = -kSecondsPerWeek;
  SvArray<ContinuityCounters> counters_;
};

}  // namespace plotvista::engine
