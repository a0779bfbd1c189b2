#include "core/coords/lat_lon_text.h"
#include "core/coords/national_grids.h"
#include "core/coords/notation.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"

namespace plotvista {
namespace {

/// What fits the field, in the grid's unit.
constexpr Range kShownRange{-9999999, 99999999};

PositionLines FormatUserGridLines(const std::string& easting, const std::string& northing) {
  return {HemisphereLetter(Axis::Longitude) + easting, HemisphereLetter(Axis::Latitude) + northing};
}

std::optional<PositionLines> FormatUserGrid(LatLon position, const CoordinateSystem& system) {
  const UserGridRecord& grid = system.userGrid;
  const auto projection = ProjectionOf(grid);
  const auto point = projection ? Project(*projection, position, system.datum.ellipsoid) : std::nullopt;
  if (!point) return std::nullopt;
  const double easting = (grid.falseEasting + point->easting) / grid.metresPerUnit;
  const double northing = (grid.falseNorthing + point->northing) / grid.metresPerUnit;
  if (!kShownRange.Contains(easting) || !kShownRange.Contains(northing)) return std::nullopt;
  return FormatUserGridLines(FormatNumber(easting, "12.3"), FormatNumber(northing, "12.3"));
}

std::optional<LatLon> ParseUserGridEntry(const PositionLines& lines, const CoordinateSystem& system) {
  const UserGridRecord& grid = system.userGrid;
  const auto projection = ProjectionOf(grid);
  if (!projection || grid.metresPerUnit == 0) return std::nullopt;
  const auto metres = [&](std::string_view line) {
    return grid.metresPerUnit * ParseLeadingNumber(TextField(line, 1));
  };
  return Unproject(*projection, {metres(lines[0]) - grid.falseEasting, metres(lines[1]) - grid.falseNorthing},
                   system.datum.ellipsoid);
}

PositionLines UserGridMasks(const CoordinateSystem&) { return {"snnnnnnnnsnnn", "snnnnnnnnsnnn"}; }

}  // namespace

const Notation kUserGridNotation{FormatUserGrid, ParseUserGridEntry, UserGridMasks};

bool IsUserGridUsable(const CoordinateSystem& system) {
  const auto projection = ProjectionOf(system.userGrid);
  const auto origin = projection ? Unproject(*projection, {}, system.datum.ellipsoid) : std::nullopt;
  const auto lines = origin ? FormatUserGrid(*origin, system) : std::nullopt;
  return lines && ParseUserGridEntry(*lines, system);
}

PositionLines ZeroUserGridLines() { return FormatUserGridLines("00000000.000", "00000000.000"); }

}  // namespace plotvista
