#pragma once

#include <array>
#include <optional>
#include <vector>

#include "tools/sky/earth.h"
#include "tools/sky/instant.h"

namespace plotvista::sky {

inline constexpr int kGpsSatelliteCount = 32;
constexpr bool IsGpsPrn(int prn) { return prn >= 1 && prn <= kGpsSatelliteCount; }

/// A GPS broadcast ephemeris with the names of IS-GPS-200, in radians, metres and seconds.
struct Ephemeris {
  int prn = 0;
  int iode = 0;
  int iodc = 0;
  int health = 0;
  double accuracy = 2;  ///< metres

  Instant toc;
  double af0 = 0;
  double af1 = 0;
  double af2 = 0;
  double tgd = 0;

  Instant toe;
  double sqrtA = 0;
  double eccentricity = 0;
  double m0 = 0;
  double deltaN = 0;
  double omega = 0;
  double omega0 = 0;  ///< at the start of the week of `toe`
  double omegaDot = 0;
  double i0 = 0;
  double iDot = 0;
  double cuc = 0;
  double cus = 0;
  double crc = 0;
  double crs = 0;
  double cic = 0;
  double cis = 0;

  /// rad/s, with `deltaN`.
  double MeanMotion() const;
};

/// Counted from the earth's axis, to the east.
Ecef TurnAboutAxis(Ecef position, double angle);

struct SatelliteState {
  Ecef position;
  double clock = 0;  ///< seconds ahead of GPS time; with the relativistic term, without the group delay
};

/// The satellite at `offset` seconds after `time`, by the user algorithm of IS-GPS-200.
SatelliteState ComputeSatellite(const Ephemeris& ephemeris, Instant time, double offset = 0);

/// The satellite as it was when it sent the signal that reaches `antenna` at `offset` seconds after `time`, in the
/// earth-fixed frame of the moment of arrival. Its distance from the antenna is the geometric range.
SatelliteState ComputeSender(const Ephemeris& ephemeris, Ecef antenna, Instant time, double offset = 0);

/// The same for any orbit: `satelliteBefore` gives the satellite so many seconds before the moment of arrival.
template <typename SatelliteBefore>
SatelliteState TraceSender(Ecef antenna, SatelliteBefore satelliteBefore) {
  constexpr int kRounds = 3;  // Each gains a factor of 300,000.
  double travelTime = 0.075;
  SatelliteState sender;
  for (int round = 0; round < kRounds; ++round) {
    sender = satelliteBefore(travelTime);
    sender.position = TurnAboutAxis(sender.position, -kEarthRotationRate * travelTime);
    travelTime = Length(sender.position - antenna) / kSpeedOfLight;
  }
  return sender;
}

/// The coefficients of the broadcast ionosphere model, as RINEX headers give them.
struct Klobuchar {
  std::array<double, 4> alpha{};
  std::array<double, 4> beta{};
};

/// What the satellites broadcast.
struct Navigation {
  std::vector<Ephemeris> ephemerides;
  std::optional<Klobuchar> ionosphere;

  /// The one whose toe is nearest to `time` (the later of two), if that is within two hours; else null.
  const Ephemeris* Find(int prn, Instant time) const;
};

}  // namespace plotvista::sky
