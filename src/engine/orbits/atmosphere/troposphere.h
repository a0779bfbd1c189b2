#pragma once

#include "engine/orbits/geodesy/coordinates.h"

// The tropospheric delay: Hopfield's zenith delays times Chao's mapping functions, for dry air and water vapour apart.

namespace plotvista::engine {

/// Zenith delays in metres at a height in metres, from the sea-level pressure and water-vapour pressure in hPa and the
/// temperature in kelvin. 0 above the top of the layer: 43 km (dry), 12 km (wet).
double HopfieldDryDelay(double height, double pressure, double temperature);
double HopfieldWetDelay(double height, double temperature, double vapourPressure);

/// A delay or a mapping factor of each of the two parts.
struct DryWet {
  double dry = 0;
  double wet = 0;
};

/// The zenith delays in the standard atmosphere that rover and base share: 1013 hPa, 293 K, 20 hPa of water vapour.
/// The dry one is taken at the height above the geoid, the wet one at the height above the ellipsoid.
DryWet StandardZenithDelays(const Llh& position);

struct ChaoCoefficients {
  double a;
  double b;
};

inline constexpr ChaoCoefficients kChaoDry{0.00143, 0.0445};
inline constexpr ChaoCoefficients kChaoWet{0.00035, 0.017};

/// Slant delay over zenith delay, and its derivative by the sine. The sine is within [0, 1).
double ChaoMapping(double sinElevation, ChaoCoefficients coefficients);
double ChaoMappingSlope(double sinElevation, ChaoCoefficients coefficients);

/// Below this elevation a mapping function, which would grow without bound, is continued as a straight line.
struct MappingCutoff {
  double sinElevation = 0;
  double value = 0;
  double slope = 0;
};

struct TropoCutoffs {
  MappingCutoff dry;
  MappingCutoff wet;
};

/// For cut-off elevations in degrees, where 0 stands for the usual 5. The extra parameters 39 (dry) and 38 (wet) set
/// them. Compute it once and keep it.
TropoCutoffs TropoMappingAtCutoff(double dryDegrees = 0, double wetDegrees = 0);

/// The mapping factors of a satellite `range` metres away, by its elevation above the geocentric horizon.
DryWet ChaoMappedTropo(const Vector3& satellite, const Vector3& receiver, double range, const TropoCutoffs& cutoffs);

}  // namespace plotvista::engine
