#include "core/coords/national_grids.h"

namespace plotvista {
namespace {

constexpr LatLon Degrees(double latitude, double longitude) { return {ToRadians(latitude), ToRadians(longitude)}; }

constexpr NationalGrid FrenchZone(int zone, std::string_view prefix, double latitude, double firstParallel,
                                  double secondParallel, GridPoint falseOrigin = {600000, 200000}) {
  constexpr double kParisMeridian = 2.337229167;
  const LatLon origin = Degrees(latitude, kParisMeridian);
  return {.format = CoordinateFormat::French,
          .zone = zone,
          .prefix = prefix,
          .projection = LambertConformalConic{origin, ToRadians(firstParallel), ToRadians(secondParallel)},
          .falseOrigin = falseOrigin,
          .northings = {0, 999999},
          .latitudes = {ToRadians(40), ToRadians(55)},
          .longitudes = {ToRadians(-5), ToRadians(10)},
          .northingDigits = 6,
          .defaultPosition = origin};
}

constexpr NationalGrid GermanZone(int zone, std::string_view prefix, double meridian) {
  return {.format = CoordinateFormat::German,
          .zone = zone,
          .prefix = prefix,
          .projection = TransverseMercator{Degrees(0, meridian)},
          .falseOrigin = {500000, 0},
          .latitudes = {0, ToRadians(60)},
          .longitudes = {0, ToRadians(20)},
          .defaultPosition = Degrees(52.5, meridian)};
}

constexpr NationalGrid kGrids[] = {
    FrenchZone(0, "I   ", 49.5, 48.598522778, 50.395911667),
    FrenchZone(1, "II  ", 46.8, 45.898918889, 47.696014445),
    FrenchZone(2, "III ", 44.1, 43.199291389, 44.996093889),
    // Whole metres: IGN's false origin is 234.358 and 185861.369.
    FrenchZone(3, "IV  ", 42.165, 41.560387778, 42.767663333, {234, 185861}),
    GermanZone(0, "2 ", 6),
    GermanZone(1, "3 ", 9),
    GermanZone(2, "4 ", 12),
    GermanZone(3, "5 ", 15),
    GermanZone(4, "6 ", 18),
    {.format = CoordinateFormat::Osgb,
     .projection = TransverseMercator{Degrees(49, -2), 0.9996012717},
     .falseOrigin = {400000, -100000},
     .eastings = {0, 999999.999},
     .northings = {0, 1499999.999},
     .coarseBias = 0.2,
     .defaultPosition = {ToRadians(51.5), -1e-8}},
    {.format = CoordinateFormat::Irish,
     .prefix = "I",
     .projection = TransverseMercator{Degrees(53.5, -8), 1.000035},
     .falseOrigin = {200000, 250000},
     .eastings = {0, 499999.999},
     .northings = {0, 499999.999},
     .coarseBias = 0.2,
     .defaultPosition = Degrees(53.5, -7)},
    {.format = CoordinateFormat::Swiss,
     .projection = SwissGrid{},
     .falseOrigin = {600000, 200000},
     .eastings = {400000, 999999},
     .northings = {0, 400000},
     .northingDigits = 6,
     .defaultPosition = Degrees(46.95, 7.4395)},
    {.format = CoordinateFormat::Swedish,
     .projection = TransverseMercator{Degrees(0, 15.80827778)},
     .falseOrigin = {1500000, 0},
     .eastings = {1200000, 1900000},
     .northings = {6100000, 7700000},
     .eastingDigits = 7,
     .bareAtCoarsest = true,
     .defaultPosition = Degrees(65, 18)},
    {.format = CoordinateFormat::Finnish,
     .prefix = "3",
     .projection = TransverseMercator{Degrees(0, 27)},
     .falseOrigin = {500000, 0},
     .defaultPosition = Degrees(61, 25)},
};

}  // namespace

const NationalGrid* FindNationalGrid(const CoordinateSystem& system) {
  const NationalGrid* found = nullptr;
  for (const NationalGrid& grid : kGrids) {
    if (grid.format != system.format) continue;
    found = &grid;
    if (grid.zone == system.zone) break;
  }
  return found;
}

}  // namespace plotvista
