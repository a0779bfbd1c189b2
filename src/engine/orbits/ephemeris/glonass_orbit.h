#pragma once

#include "engine/common/numeric/gps_time.h"
#include "engine/common/records/rover_raw_epoch.h"

namespace plotvista::engine {

/// A GLONASS broadcast ephemeris.
struct GloEphemeris {
  /// In `smallClockTerm`, marks an orbit that is to be integrated without perturbations.
  static constexpr double kUnperturbedMark = 1.23e-123;

  int week = 0;         ///< Full GPS week of the message.
  int timeOfWeek = 0;   ///< Of the message, s.
  int timeOfFrame = 0;  ///< s of day
  int issue = 0;
  int health = 0;   ///< 0: usable
  int channel = 0;  ///< The signed frequency number.

  double tb = 0;                          ///< The reference time, s of day in Moscow time (UTC + 3 h).
  int leapSeconds = kDefaultLeapSeconds;  ///< GPS time less UTC at `tb`.
  double tauN = 0;                        ///< GLONASS time less the satellite's clock, s.
  double gammaN = 0;                      ///< Relative frequency offset.
  double smallClockTerm = 0;              ///< s; only checked

  Vector3 position;      ///< PZ-90 at `tb`, m
  Vector3 velocity;      ///< m/s
  Vector3 acceleration;  ///< by sun and moon, m/s^2
};

/// Healthy, and with values that a GLONASS satellite can have.
bool IsValidGloEphemeris(const GloEphemeris& ephemeris);

/// `tb` as GPS time, on the day that puts it nearest to the message.
GpsTime GloEphemerisRefTime(const GloEphemeris& ephemeris);

/// Integrates the broadcast state as the GLONASS interface control document describes, to `secondsOfWeek` by the
/// satellite's clock. The result is turned into WGS-84 as PZ-90 needed before 2007; with today's ephemerides, which are
/// aligned with WGS-84 already, that moves the satellite by up to 50 m.
SatelliteState ComputeGloSatellite(const GloEphemeris& ephemeris, double secondsOfWeek);

}  // namespace plotvista::engine
