#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "core/coords/notation.h"
#include "core/coords/utm_text.h"
#include "core/geodesy/projections/utm.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"

// MGRS and USNG, which are written alike: "32UNA" above "71666.448 39109.816".

namespace plotvista {
namespace {

constexpr std::string_view kBandLetters = "CDEFGHJKLMNPQRSTUVWX";
constexpr int kBandDegrees = 8;
constexpr int kFirstNorthernBand = 10;
/// By the zone modulo 3. The first column begins at an easting of 100 km.
constexpr std::string_view kColumnLetters[] = {"STUVWXYZ", "ABCDEFGH", "JKLMNPQR"};
constexpr std::string_view kRowLetters = "ABCDEFGHJKLMNPQRSTUV";
constexpr int kRowCycle = kRowLetters.size();
constexpr std::size_t kSquareNameLength = 5;

SquareDigits DigitsOf(const CoordinateSystem& system) { return SquareDigits(std::clamp(system.precision, 0, 4)); }

int BandOf(double latitude) {
  // Half a metre, which puts a latitude that lies on a band's edge into the band above.
  constexpr double kEdgeBias = 7.85335e-8;
  const int fromEquator = static_cast<int>(std::abs(ToDegrees(latitude + kEdgeBias))) / kBandDegrees;
  const int band = latitude >= 0 ? kFirstNorthernBand + fromEquator : kFirstNorthernBand - 1 - fromEquator;
  return std::clamp<int>(band, 0, kBandLetters.size() - 1);
}

/// The index of the row letter at the equator.
int FirstRow(int zone, const CoordinateSystem& system) {
  const bool currentLetters = (system.datum.letteringClass >> std::clamp(system.lettering, 0, 2) & 1) != 0;
  return (zone % 2 == 0 ? 5 : 0) + (currentLetters ? 0 : 10);
}

/// Unlike the standard this rounds the coarse precisions, though never into the next square.
Millimetres RoundWithinSquare(Millimetres value, const GridDigits& digits) {
  const Millimetres halfStep = digits.precision == 0 ? 0 : ToMillimetres(digits.StepMetres()) / 2;
  return std::min(value % kSquareMillimetres + halfStep, kSquareMillimetres - 1);
}

std::optional<PositionLines> FormatMgrs(LatLon position, const CoordinateSystem& system) {
  const auto utm = ToUtm(position, system.datum.ellipsoid);
  if (!utm) return std::nullopt;
  const SquareDigits digits = DigitsOf(system);
  const Millimetres column = std::min<Millimetres>(utm->easting / kSquareMillimetres - 1, kColumnLetters[0].size() - 1);
  const Millimetres row = (utm->northing / kSquareMillimetres + FirstRow(utm->zone, system)) % kRowCycle;
  return PositionLines{
      FormatFixedWidthInt(utm->zone, 2) + kBandLetters[BandOf(position.latitude)] +
          kColumnLetters[utm->zone % 3][column] + kRowLetters[row],
      digits.Format(RoundWithinSquare(utm->easting, digits.each), RoundWithinSquare(utm->northing, digits.each))};
}

struct Square {
  int zone;
  bool south;
  GridPoint corner;  ///< The south-west one, in UTM

  std::optional<LatLon> PositionAt(GridPoint within, const Ellipsoid& ellipsoid) const {
    return FromUtm(zone, south, {corner.easting + within.easting, corner.northing + within.northing}, ellipsoid);
  }
};

/// The row letters repeat every 2000 km; the band says which time round is meant.
std::optional<Square> FindSquare(std::string_view name, const CoordinateSystem& system) {
  constexpr double kReachBelowBand = 2 * kSquareMetres;
  constexpr double kCycleMetres = kRowCycle * kSquareMetres;

  const auto zone = ParseUtmZone(name);
  if (!zone || name.size() < kSquareNameLength) return std::nullopt;
  const std::size_t band = kBandLetters.find(name[2]);
  const std::size_t column = kColumnLetters[*zone % 3].find(name[3]);
  const std::size_t row = kRowLetters.find(name[4]);
  if (std::max({band, column, row}) == std::string_view::npos) return std::nullopt;

  const LatLon bandStart{ToRadians((static_cast<int>(band) - kFirstNorthernBand) * kBandDegrees),
                         UtmCentralMeridian(*zone)};
  const auto start = ToUtm(bandStart, system.datum.ellipsoid);
  if (!start) return std::nullopt;
  double northing = (row + kRowCycle - FirstRow(*zone, system)) % kRowCycle * kSquareMetres;
  while (northing < start->northing / 1000.0 - kReachBelowBand) northing += kCycleMetres;
  return Square{*zone, bandStart.latitude < 0, {(column + 1.0) * kSquareMetres, northing}};
}

/// A typed zone may have a blank for its leading zero.
bool NamesTheSameSquare(std::string_view shown, std::string_view typed) {
  constexpr std::size_t kZoneLength = 2;
  return ParseUtmZone(shown) == ParseUtmZone(typed) &&
         TextField(shown, kZoneLength) == TextField(typed, kZoneLength, kSquareNameLength - kZoneLength);
}

/// The least and the greatest coordinate within a square that is shown as `typed`, kept just inside the square.
std::array<double, 2> CellAround(double typed, const GridDigits& digits) {
  const double reach = digits.precision == 0 ? kEdgeTolerance : digits.StepMetres() / 2.0;
  // The last cell also takes what would round into the next square.
  const double high = typed + 2 * reach >= kSquareMetres ? kSquareMetres : typed + reach;
  const auto inside = [](double value) { return std::clamp(value, kEdgeTolerance, kSquareMetres - kEdgeTolerance); };
  return {inside(typed - reach), inside(high)};
}

std::optional<LatLon> ParseMgrsEntry(const PositionLines& lines, const CoordinateSystem& system) {
  const auto square = FindSquare(lines[0], system);
  if (!square) return std::nullopt;
  const SquareDigits digits = DigitsOf(system);
  const GridPoint typed = digits.Parse(lines[1]);

  // Zones and bands cut through squares: the entry holds if any corner of the typed cell goes by the typed name.
  for (const double easting : CellAround(typed.easting, digits.each)) {
    for (const double northing : CellAround(typed.northing, digits.each)) {
      const auto corner = square->PositionAt({easting, northing}, system.datum.ellipsoid);
      const auto shown = corner ? FormatMgrs(*corner, system) : std::nullopt;
      if (shown && NamesTheSameSquare((*shown)[0], lines[0])) return square->PositionAt(typed, system.datum.ellipsoid);
    }
  }
  return std::nullopt;
}

PositionLines MgrsMasks(const CoordinateSystem& system) { return {"nnaaa", DigitsOf(system).Mask()}; }

}  // namespace

const Notation kMgrsNotation{FormatMgrs, ParseMgrsEntry, MgrsMasks};

}  // namespace plotvista
