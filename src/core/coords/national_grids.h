#pragma once

#include <string_view>

#include "base/angles.h"
#include "core/coords/coordinate_system.h"
#include "core/geodesy/projections/projection.h"

namespace plotvista {

/// Both ends included.
struct Range {
  double low;
  double high;

  constexpr bool Contains(double value) const { return value >= low && value <= high; }
};

/// A national grid, or one zone of it.
struct NationalGrid {
  CoordinateFormat format;
  int zone = 0;
  std::string_view prefix;  ///< Fixed text before the easting, or before the square's letter
  Projection projection;
  GridPoint falseOrigin;
  Range eastings{0, 999999};  ///< Metres, with the false origin
  Range northings{0, 9999999};
  Range latitudes{-kHalfPi, kHalfPi};
  Range longitudes{-kPi, kPi};
  int eastingDigits = 6;  ///< Of whole metres
  int northingDigits = 7;
  /// Metres added before the digits are cut at the coarse precisions. An entry does not take it off again.
  double coarseBias = 0.5;
  bool bareAtCoarsest = false;  ///< No "E" and "N" at the coarsest precision
  LatLon defaultPosition;
};

/// A zone that the grid lacks gives its last one. Null when the format is no national grid.
const NationalGrid* FindNationalGrid(const CoordinateSystem& system);

}  // namespace plotvista
