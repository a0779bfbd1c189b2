#pragma once

#include <optional>

#include "core/coords/coordinate_system.h"

namespace plotvista {

/// One way of writing positions, which several formats may share.
struct Notation {
  /// Nothing outside the grid.
  std::optional<PositionLines> (*format)(LatLon position, const CoordinateSystem& system);
  /// Nothing when the lines name no position of the grid.
  std::optional<LatLon> (*parse)(const PositionLines& lines, const CoordinateSystem& system);
  /// The entry masks for the lines of `format`.
  PositionLines (*masks)(const CoordinateSystem& system);
};

extern const Notation kLatLonNotation;
extern const Notation kUtmNotation;
extern const Notation kMgrsNotation;
/// The national grids that write plain eastings and northings, and those that write lettered squares.
extern const Notation kNumberedGridNotation;
extern const Notation kLetteredGridNotation;
extern const Notation kUserGridNotation;

/// Whether the user grid gives back its own origin: one whose constants are degenerate does not.
bool IsUserGridUsable(const CoordinateSystem& system);
/// The entry lines of a user grid that cannot show the position.
PositionLines ZeroUserGridLines();

}  // namespace plotvista
