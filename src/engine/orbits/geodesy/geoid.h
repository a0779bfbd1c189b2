#pragma once

namespace plotvista::engine {

/// The height of the geoid above the WGS-84 ellipsoid in metres, from EGM96 on a grid of 10 degrees: 3.4 m rms off the
/// full model and 27 m at worst, which is enough for the troposphere. Angles in radians.
double GeoidUndulation(double latitude, double longitude);

}  // namespace plotvista::engine
