#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "core/coords/coordinate_system.h"
#include "core/text/entry_field.h"

// Showing and typing positions. They are on the system's datum: see `ToDisplayDatum` and `FromDisplayDatum`.

namespace plotvista {

/// "Invalid" and the grid's name for a position outside the grid; nothing when the system's format does not exist.
std::optional<PositionLines> FormatPosition(LatLon position, const CoordinateSystem& system);

struct CoordinateEntry {
  std::array<EntryField, 2> lines;
  /// What the lines show: the position asked for or, when that lies outside the grid, one inside it. A UTM entry reads
  /// back as it only with `utmHemisphere` set to its hemisphere.
  LatLon position;

  /// As `ParseCoordinateEntry`, with nothing for a line that the user has only stepped through, which then keeps the
  /// digits beyond those shown.
  std::optional<LatLon> Read(const std::array<std::optional<std::string>, 2>& typed,
                             const CoordinateSystem& system) const;
};

/// Nothing when the system's format does not exist.
std::optional<CoordinateEntry> BuildCoordinateEntry(LatLon position, const CoordinateSystem& system);

/// Coarse precisions give the south-west corner of the cell that the digits name.
std::optional<LatLon> ParseCoordinateEntry(const PositionLines& lines, const CoordinateSystem& system);

/// What the pages show while there is no fix.
struct GridOrigin {
  LatLon position;
  std::string_view name;  ///< The format's short name; empty for USNG
};

GridOrigin GetGridOrigin(const CoordinateSystem& system);

}  // namespace plotvista
