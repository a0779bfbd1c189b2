#pragma once

#include "core/geodesy/position.h"

namespace plotvista {

struct Ellipsoid {
  double semiMajorAxis = 0;  ///< Metres
  double flattening = 0;

  constexpr double EccentricitySquared() const { return flattening * (2 - flattening); }
  constexpr double SemiMinorAxis() const { return semiMajorAxis * (1 - flattening); }
  /// The radius of curvature across the meridian, metres.
  double PrimeVerticalRadius(double latitude) const;

  bool operator==(const Ellipsoid&) const = default;
};

inline constexpr Ellipsoid kWgs84Ellipsoid{6378137, 1 / 298.257223563};
inline constexpr Ellipsoid kBessel1841Ellipsoid{6377397.155, 1 / 299.15281285};

Ecef GeodeticToEcef(const GeodeticPosition& position, const Ellipsoid& ellipsoid = kWgs84Ellipsoid);

/// Iterates until a step is below 1 cm, which leaves an error below 0.1 mm.
GeodeticPosition EcefToGeodeticOnEllipsoid(const Ecef& point, const Ellipsoid& ellipsoid);
GeodeticPosition EcefToGeodeticWgs84(const Ecef& point);

/// Bowring's closed form (1976) on WGS84: better than 0.1 mm up to 10 km from the ellipsoid.
GeodeticPosition EcefToGeodetic(const Ecef& point);

}  // namespace plotvista
