#pragma once

#include <cstdint>
#include <vector>

#include "base/angles.h"
#include "tools/sky/instant.h"
#include "tools/sky/track.h"

// A simulated receiver with its antenna, and what can go wrong with it. Times count from the simulation's start.

namespace plotvista::sky {

inline constexpr int kAllSatellites = 0;
inline constexpr Millis kForever = Millis::max();

/// Some satellites for some time.
struct Span {
  int prn = kAllSatellites;
  Millis from{};
  Millis until = kForever;  ///< not included

  bool Concerns(int satellite) const { return prn == kAllSatellites || prn == satellite; }
  bool Covers(int satellite, Millis time) const { return Concerns(satellite) && time >= from && time < until; }
};

/// From `at` on, the L1 phase is off by `cycles`. A flagged slip sets loss of lock in the epoch at exactly that time.
struct CycleSlip {
  int prn = 0;
  Millis at{};
  double cycles = 1;
  bool flagged = false;
};

/// From `at` on, the receiver's clock is ahead by `seconds`. Some receivers let only the code show the step;
/// their carrier is measured at the new instant too, but runs on without it.
struct ClockJump {
  Millis at{};
  double seconds = 1e-3;
  bool codeOnly = false;
};

struct RangeError {
  Span span;
  double metres = 0;
};

struct WeakSignal {
  Span span;
  double strength = 30;  ///< dB-Hz
};

struct Faults {
  std::vector<CycleSlip> slips;
  std::vector<ClockJump> clockJumps;
  std::vector<Span> outages;  ///< the satellites are not received, and come back with new ambiguities
  std::vector<RangeError> codeErrors;
  std::vector<WeakSignal> weakSignals;
};

/// Standard deviations in metres at the zenith; they double towards the horizon.
struct Noise {
  double code = 0.15;
  double phase = 0.001;
  double codeMultipath = 0.2;
  double phaseMultipath = 0.001;
  double multipathPace = 1;  ///< At 1 it changes over some 100 s, at 2 over some 50 s.
};

inline constexpr Noise kNoNoise{0, 0, 0, 0};

struct Station {
  Track track;
  /// Decides noise, ambiguities and the clock. A base and its rover need different ones.
  std::int64_t seed = 1;
  Noise noise;
  double elevationMask = ToRadians(5);
  bool dualFrequency = false;
  /// s/s. The clock starts up to 0.1 ms off, and steps back by a millisecond whenever it has drifted half of one.
  double clockDrift = 1e-8;
  /// Of the position that the receiver reports. It is large so that a test cannot pass on an echo of it.
  Ecef positionError{60, 60, 60};
  Faults faults;
};

}  // namespace plotvista::sky
