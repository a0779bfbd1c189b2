#pragma once

#include "engine/common/numeric/gps_time.h"
#include "engine/common/records/rover_raw_epoch.h"

namespace plotvista::engine {

/// The navigation message of a geostationary SBAS satellite (type 9 of RTCA DO-229).
struct SbasEphemeris {
  int week = 0;        ///< Full GPS week of the message.
  int timeOfWeek = 0;  ///< Of the message, s.
  int issue = 0;
  int quality = 0;  ///< URA

  int t0 = 0;            ///< The reference time, s of day.
  Vector3 position;      ///< ECEF WGS-84 at `t0`, m
  Vector3 velocity;      ///< m/s
  Vector3 acceleration;  ///< m/s^2
  double aGf0 = 0;       ///< Clock offset, s.
  double aGf1 = 0;       ///< Clock drift, s/s.
};

/// Every value is within the range of its field in the message.
bool IsValidSbasEphemeris(const SbasEphemeris& ephemeris);

/// `t0`, on the day that puts it nearest to the message.
GpsTime SbasEphemerisRefTime(const SbasEphemeris& ephemeris);

/// The second-order expansion of DO-229, at `secondsOfWeek` by the satellite's clock.
SatelliteState ComputeSbasSatellite(const SbasEphemeris& ephemeris, double secondsOfWeek);

}  // namespace plotvista::engine
