#pragma once

#include "engine/corrections/sbas/igp_bands.h"
#include "engine/orbits/atmosphere/klobuchar.h"
#include "engine/orbits/geodesy/coordinates.h"

// The ionosphere as RTCA DO-229 models it: a thin shell 350 km above a spherical earth.

namespace plotvista::engine {

/// On L1.
struct VerticalDelay {
  double metres = 0;
  double variance = 0;  ///< Square metres.
};

/// Where the line to a satellite crosses the shell, in degrees. The longitude is not folded.
struct PiercePoint {
  double latitude = 0;
  double longitude = 0;
};

PiercePoint SbasPiercePoint(const Llh& receiver, AzimuthElevation direction);

/// Slant over vertical delay, for an elevation in radians.
double SbasObliquity(double elevation);

/// The broadcast model of IS-GPS-200 straight above a grid point, with the variance that DO-229 gives it. Without
/// coefficients the delay is 0, give or take 10 m.
VerticalDelay SbasKlobucharVertical(const KlobucharCoefficients& coefficients, GridPoint point, double secondsOfDay);

}  // namespace plotvista::engine
