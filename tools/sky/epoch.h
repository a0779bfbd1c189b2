#pragma once

#include <optional>
#include <vector>

#include "tools/sky/earth.h"
#include "tools/sky/instant.h"

namespace plotvista::sky {

inline constexpr double kL1Frequency = 1575.42e6;  ///< Hz
inline constexpr double kL2Frequency = 1227.60e6;
inline constexpr double kL1Wavelength = kSpeedOfLight / kL1Frequency;  ///< metres
inline constexpr double kL2Wavelength = kSpeedOfLight / kL2Frequency;

/// The measurements of one signal, with the units and signs of RINEX. A value of 0 was not measured.
struct Signal {
  double code = 0;      ///< metres
  double phase = 0;     ///< cycles, growing with the range
  double doppler = 0;   ///< Hz, positive for an approaching satellite
  double strength = 0;  ///< dB-Hz
  bool lossOfLock = false;
  bool halfCycleOpen = false;  ///< the phase may be off by half a cycle

  bool operator==(const Signal&) const = default;
};

struct Observation {
  int prn = 0;  ///< GPS, 1 to 32
  Signal l1;
  std::optional<Signal> l2;

  bool operator==(const Observation&) const = default;
};

/// What one receiver measured at one moment.
struct Epoch {
  Instant time;  ///< on the receiver's clock
  std::vector<Observation> observations;
  std::optional<Ecef> position;  ///< where the receiver takes itself to be: never the truth to compare a result with
  std::optional<Ecef> velocity;
};

}  // namespace plotvista::sky
