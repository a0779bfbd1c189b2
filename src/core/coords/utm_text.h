#pragma once

#include <optional>
#include <string_view>

#include "core/coords/grid_digits.h"

// UTM coordinates, on which MGRS builds. There is no polar grid: they reach from 80.5 S to 84.5 N.

namespace plotvista {

inline constexpr int kUtmFalseEasting = 500000;
inline constexpr int kUtmSouthFalseNorthing = 10000000;

/// Metres by which a typed position may miss its zone or square: on an edge, the inverse series lands on either side.
inline constexpr double kEdgeTolerance = 0.1;

/// With the false origin.
struct UtmReference {
  int zone;
  Millimetres easting;
  Millimetres northing;
};

std::optional<UtmReference> ToUtm(LatLon position, const Ellipsoid& ellipsoid);

/// `point` has the false origin. The result need not lie in the zone.
std::optional<LatLon> FromUtm(int zone, bool south, GridPoint point, const Ellipsoid& ellipsoid);

/// The two digits at the start of `line`, if they are a zone.
std::optional<int> ParseUtmZone(std::string_view line);

}  // namespace plotvista
