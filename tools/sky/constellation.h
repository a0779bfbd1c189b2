#pragma once

#include "tools/sky/ephemeris.h"

// A made-up GPS constellation for any date: the 24 slots of the GPS SPS Performance Standard (2008, table 3.2-1) and
// seven more satellites in their widest gaps. Every term of the ephemeris has a value of realistic size. It depends on
// nothing but the time, so all simulated receivers see the same sky.

namespace plotvista::sky {

inline constexpr int kSimulatedSatelliteCount = 31;  ///< PRN 1 to 31

/// Ephemerides have their toe on the even hours of GPS time, and each is current from the odd hour before it.
inline constexpr Millis kEphemerisInterval = std::chrono::hours(2);

/// The exact orbit and clock of a satellite, as the ephemeris that is current at `time`. Successive ephemerides meet
/// within a millimetre.
Ephemeris NominalEphemeris(int prn, Instant time);

}  // namespace plotvista::sky
