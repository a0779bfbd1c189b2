#pragma once

#include "engine/common/numeric/gps_time.h"
#include "engine/common/records/rover_raw_epoch.h"

namespace plotvista::engine {

/// The value of pi with which GPS turns semicircles into radians.
inline constexpr double kRadiansPerSemicircle = 3.1415926535898;

/// A GPS broadcast ephemeris, in the symbols and units of IS-GPS-200.
struct GpsEphemeris {
  int week = 0;        ///< Full GPS week of the message.
  int timeOfWeek = 0;  ///< Of the message, s.
  int issue = 0;       ///< IODE
  int iodc = 0;
  int quality = 0;  ///< URA
  int health = 0;   ///< 0: usable

  int toc = 0;            ///< s of week
  double af0 = 0;         ///< s
  double af1 = 0;         ///< s/s
  double af2 = 0;         ///< s/s^2
  double groupDelay = 0;  ///< TGD, s

  int toe = 0;       ///< s of week
  double sqrtA = 0;  ///< m^0.5
  double eccentricity = 0;
  double m0 = 0;        ///< Mean anomaly, semicircles.
  double omega0 = 0;    ///< Longitude of the ascending node at the start of the week, semicircles.
  double omega = 0;     ///< Argument of perigee, semicircles.
  double i0 = 0;        ///< Inclination, semicircles.
  double deltaN = 0;    ///< semicircles/s
  double omegaDot = 0;  ///< semicircles/s
  double iDot = 0;      ///< semicircles/s
  double cuc = 0;       ///< rad
  double cus = 0;       ///< rad
  double crc = 0;       ///< m
  double crs = 0;       ///< m
  double cic = 0;       ///< rad
  double cis = 0;       ///< rad
};

/// Healthy, and with values that a GPS satellite can have.
bool IsValidGpsEphemeris(const GpsEphemeris& ephemeris);

/// toe, in the week that puts it nearest to the message.
GpsTime GpsEphemerisRefTime(const GpsEphemeris& ephemeris);

/// The Keplerian model of IS-GPS-200, 20.3.3.4.3. `secondsOfWeek` is the time of transmission by the satellite's own
/// clock, that is the time of reception less the pseudorange: the clock polynomial is taken off here.
SatelliteState ComputeGpsSatellite(const GpsEphemeris& ephemeris, double secondsOfWeek);

}  // namespace plotvista::engine
