#pragma once

#include <cstdint>

#include "base/bounded_text.h"
#include "core/geodesy/position.h"

namespace plotvista {

enum class ProjectionKind : std::uint16_t {
  TransverseMercator = 0,
  LambertConformalConic = 1,
  Stereographic = 2,
  ObliqueMercator = 3,
  Polyconic = 4,
};

enum class LambertVariant : std::uint16_t { TwoParallels = 0, OneParallel = 1 };

enum class StereographicVariant : std::uint16_t {
  NorthPolar = 0,
  SouthPolar = 1,
  PolarWithTrueScale = 2,  ///< The origin's latitude is the parallel of true scale, and its sign picks the pole
  Oblique = 3,
  Equatorial = 4,
};

enum class ObliqueMercatorVariant : std::uint16_t { CentreAndAzimuth = 0, TwoPoints = 1 };

/// A grid that the user has defined: a projection and its constants. Angles are radians.
struct UserGridRecord {
  BoundedText<31> name;
  ProjectionKind kind = ProjectionKind::TransverseMercator;
  std::uint16_t variant = 0;  ///< A value of the kind's own enumeration above
  LatLon origin;
  /// The two points of the oblique Mercator's central line. Their latitudes are also Lambert's standard parallels.
  LatLon first;
  LatLon second;
  double scale = 1;
  double azimuth = 0;        ///< Of the oblique Mercator's central line, at the origin
  double metresPerUnit = 1;  ///< Of the eastings and northings that are shown and typed
  double falseEasting = 0;   ///< Metres
  double falseNorthing = 0;  ///< Metres

  bool operator==(const UserGridRecord&) const = default;
};

}  // namespace plotvista
