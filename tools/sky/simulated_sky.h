#pragma once

#include <optional>
#include <vector>

#include "tools/sky/recording.h"
#include "tools/sky/station.h"

namespace plotvista::sky {

/// 2026-12-26 12:00:00 GPS time, a Saturday.
inline constexpr Instant kSaturdayNoon = AtWeek(2450, std::chrono::seconds(561600));
/// Twelve hours later. Start shortly before it to cross into the next week.
inline constexpr Instant kWeekEnd = AtWeek(2451);
/// Start shortly before it to see every satellite change its ephemeris.
inline constexpr Instant kEphemerisChange = kSaturdayNoon + std::chrono::hours(1);

/// A middling day of the solar cycle.
inline constexpr Klobuchar kTypicalIonosphere{{1.118e-8, 7.451e-9, -5.96e-8, -5.96e-8},
                                              {90110, 16380, -196600, -65540}};

/// From `at` on a satellite leaves the orbit that it broadcasts, eastwards at `speed` m/s.
struct Manoeuvre {
  int prn = 0;
  Millis at{};
  double speed = 1;
};

/// Measurements of the simulated constellation, with light time, earth rotation, both clocks, group delay,
/// ionosphere, troposphere, noise and whole-cycle ambiguities. An epoch depends only on its time and these settings,
/// so epochs may be asked for in any order and at any interval.
///
///     const SimulatedSky sky;
///     Station rover{.track = StandAt(PlaceAt(48, 11, 500))};
///     rover.faults.slips = {{.prn = 7, .at = 60s}};
///     const Recording recording = sky.Record(rover, 120);
struct SimulatedSky {
  Instant start = kSaturdayNoon;
  /// Delays the signals and is broadcast.
  std::optional<Klobuchar> ionosphere = kTypicalIonosphere;
  bool troposphere = true;
  /// Metres: the deviation of each broadcast clock from the true one. It is drawn anew for each ephemeris, so that
  /// whoever mixes two issues sees a step.
  double broadcastError = 0;
  /// Added to code and phase at every station, as by a satellite clock that is off: what corrections remove.
  std::vector<RangeError> satelliteErrors;
  std::vector<Manoeuvre> manoeuvres;

  /// The truth to compare a result with. The antenna is there at `time` itself, the epoch of that name being measured
  /// a clock offset earlier.
  Ecef TruePosition(const Station& station, Instant time) const { return station.track(InSeconds(time - start)); }

  Epoch Observe(const Station& station, Instant time) const;

  /// The ephemerides that are current at some time from `from` to `to`.
  Navigation Broadcast(Instant from, Instant to) const;
  Navigation Broadcast(Instant time) const { return Broadcast(time, time); }

  /// `epochCount` epochs from the start.
  Recording Record(const Station& station, int epochCount, Millis interval = std::chrono::seconds(1)) const;
};

}  // namespace plotvista::sky
