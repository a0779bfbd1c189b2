#include <algorithm>

#include "core/coords/grid_digits.h"
#include "core/coords/lat_lon_text.h"
#include "core/coords/national_grids.h"
#include "core/coords/notation.h"
#include "core/text/number_parse.h"

namespace plotvista {
namespace {

constexpr int kCoarsestPrecision = 2;

int PrecisionOf(const CoordinateSystem& system) { return std::clamp(system.precision, 0, kCoarsestPrecision); }

struct GridReference {
  Millimetres easting;
  Millimetres northing;
};

bool InWindow(const NationalGrid& grid, GridPoint point) {
  return grid.eastings.Contains(point.easting) && grid.northings.Contains(point.northing);
}

std::optional<GridReference> ToGrid(LatLon position, const NationalGrid& grid, const CoordinateSystem& system) {
  if (!grid.latitudes.Contains(position.latitude) || !grid.longitudes.Contains(position.longitude)) return std::nullopt;
  const auto point = Project(grid.projection, position, system.datum.ellipsoid);
  if (!point) return std::nullopt;
  const double bias = PrecisionOf(system) == 0 ? 0 : grid.coarseBias;
  const GridReference reference{ToMillimetres(point->easting + grid.falseOrigin.easting + bias),
                                ToMillimetres(point->northing + grid.falseOrigin.northing + bias)};
  if (!InWindow(grid, {reference.easting / 1000.0, reference.northing / 1000.0})) return std::nullopt;
  return reference;
}

std::optional<LatLon> FromGrid(GridPoint point, const NationalGrid& grid, const CoordinateSystem& system) {
  if (!InWindow(grid, point)) return std::nullopt;
  return Unproject(grid.projection,
                   {point.easting - grid.falseOrigin.easting, point.northing - grid.falseOrigin.northing},
                   system.datum.ellipsoid);
}

// Plain eastings and northings

std::optional<PositionLines> FormatNumbered(LatLon position, const CoordinateSystem& system) {
  const NationalGrid& grid = *FindNationalGrid(system);
  const auto reference = ToGrid(position, grid, system);
  if (!reference) return std::nullopt;
  const int precision = PrecisionOf(system);
  PositionLines lines{std::string(grid.prefix) + GridDigits{grid.eastingDigits, precision}.Format(reference->easting),
                      GridDigits{grid.northingDigits, precision}.Format(reference->northing)};
  if (precision < kCoarsestPrecision || !grid.bareAtCoarsest) {
    lines[0] += HemisphereLetter(Axis::Longitude);
    lines[1] += HemisphereLetter(Axis::Latitude);
  }
  return lines;
}

std::optional<LatLon> ParseNumbered(const PositionLines& lines, const CoordinateSystem& system) {
  const NationalGrid& grid = *FindNationalGrid(system);
  const int precision = PrecisionOf(system);
  return FromGrid({GridDigits{grid.eastingDigits, precision}.Parse(TextField(lines[0], grid.prefix.size())),
                   GridDigits{grid.northingDigits, precision}.Parse(lines[1])},
                  grid, system);
}

PositionLines NumberedMasks(const CoordinateSystem& system) {
  const NationalGrid& grid = *FindNationalGrid(system);
  const int precision = PrecisionOf(system);
  return {std::string(grid.prefix.size(), 's') + GridDigits{grid.eastingDigits, precision}.Mask() + 's',
          GridDigits{grid.northingDigits, precision}.Mask() + 's'};
}

// Lettered squares. The second letter names a 100 km square among the 25 of a 500 km square; the first names that
// among 25 of its own, unless the grid has only one, whose name is its prefix.

/// Five rows from south to north, each from west to east.
constexpr std::string_view kSquareLetters = "VWXYZQRSTULMNOPFGHJKABCDE";
constexpr int kSquaresPerSide = 5;

struct Square {
  int column;
  int row;
};

/// The 500 km square at the false origin, "S".
constexpr Square kFirstLargeSquare{2, 1};

char LetterOf(Square square) { return kSquareLetters[square.row * kSquaresPerSide + square.column]; }

std::optional<Square> FindSquareLetter(char letter) {
  const std::size_t index = kSquareLetters.find(letter);
  if (index == std::string_view::npos) return std::nullopt;
  return Square{static_cast<int>(index % kSquaresPerSide), static_cast<int>(index / kSquaresPerSide)};
}

std::optional<PositionLines> FormatLettered(LatLon position, const CoordinateSystem& system) {
  const NationalGrid& grid = *FindNationalGrid(system);
  const auto reference = ToGrid(position, grid, system);
  if (!reference) return std::nullopt;
  const auto column = static_cast<int>(reference->easting / kSquareMillimetres);
  const auto row = static_cast<int>(reference->northing / kSquareMillimetres);
  const Square large{kFirstLargeSquare.column + column / kSquaresPerSide,
                     kFirstLargeSquare.row + row / kSquaresPerSide};
  return PositionLines{std::string{grid.prefix.empty() ? LetterOf(large) : grid.prefix.front(),
                                   LetterOf({column % kSquaresPerSide, row % kSquaresPerSide})},
                       SquareDigits(PrecisionOf(system)).Format(reference->easting, reference->northing)};
}

std::optional<LatLon> ParseLettered(const PositionLines& lines, const CoordinateSystem& system) {
  if (lines[0].size() < 2) return std::nullopt;
  const NationalGrid& grid = *FindNationalGrid(system);
  const auto large = grid.prefix.empty() ? FindSquareLetter(lines[0][0]) : kFirstLargeSquare;
  const auto small = FindSquareLetter(lines[0][1]);
  if (!large || !small) return std::nullopt;
  const int column = (large->column - kFirstLargeSquare.column) * kSquaresPerSide + small->column;
  const int row = (large->row - kFirstLargeSquare.row) * kSquaresPerSide + small->row;
  const GridPoint within = SquareDigits(PrecisionOf(system)).Parse(lines[1]);
  return FromGrid({column * kSquareMetres + within.easting, row * kSquareMetres + within.northing}, grid, system);
}

PositionLines LetteredMasks(const CoordinateSystem& system) { return {"aa", SquareDigits(PrecisionOf(system)).Mask()}; }

}  // namespace

const Notation kNumberedGridNotation{FormatNumbered, ParseNumbered, NumberedMasks};
const Notation kLetteredGridNotation{FormatLettered, ParseLettered, LetteredMasks};

}  // namespace plotvista
