#pragma once

#include "tools/sky/ephemeris.h"

namespace plotvista::sky {

/// The delay of the L1 code in metres, by the broadcast model of IS-GPS-200, 20.3.3.5.2.5.
double IonosphereDelay(const Klobuchar& model, const Geodetic& place, LookAngles direction, Instant time);

/// The delay in metres: Saastamoinen's zenith delays in the standard atmosphere at 50 % humidity, mapped by the
/// function of Black and Eisner (RTCA DO-229).
double TroposphereDelay(const Geodetic& place, double elevation);

}  // namespace plotvista::sky
