#pragma once

#include <array>
#include <string>

#include "core/geodesy/datum.h"
#include "core/geodesy/user_grid.h"
#include "core/store/setting_values.h"

namespace plotvista {

/// All that decides how a position is written and read. Positions given with it are on its datum; a grid is projected
/// on that datum's ellipsoid whether or not it is the grid's own.
struct CoordinateSystem {
  CoordinateFormat format = CoordinateFormat::LatLon;
  DatumRecord datum;
  LatLonFormat style = LatLonFormat::DegMinSec5;
  /// 0 shows millimetres, n steps of 10^n metres: up to 2 for the national grids and 4 for MGRS and USNG.
  int precision = 0;
  int zone = 0;       ///< French 0 to 3 (I to IV), German 0 to 4 (zones 2 to 6)
  int lettering = 0;  ///< The bit of the datum's class that picks the MGRS row letters, 0 to 2
  UserGridRecord userGrid;
  Hemisphere utmHemisphere = Hemisphere::North;  ///< Of a typed UTM position, whose text does not say
};

/// The latitude or the easting, and below it the longitude or the northing. Grids of lettered squares have the letters
/// above and both numbers below. At most 19 characters each.
using PositionLines = std::array<std::string, 2>;

/// What the settings choose for the display; or, with `format`, what they would choose if that were its format.
CoordinateSystem ReadCoordinateSystem(PositionDisplay display);
CoordinateSystem ReadCoordinateSystem(PositionDisplay display, CoordinateFormat format);

/// Between WGS84 and the datum that the settings choose for the display.
GeodeticPosition ToDisplayDatum(const GeodeticPosition& wgs84, PositionDisplay display = PositionDisplay::Primary);
GeodeticPosition FromDisplayDatum(const GeodeticPosition& shown, PositionDisplay display = PositionDisplay::Primary);

}  // namespace plotvista
