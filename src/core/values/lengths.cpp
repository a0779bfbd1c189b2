#include "core/values/lengths.h"

#include <algorithm>
#include <cmath>

#include "base/measures.h"
#include "core/geodesy/great_circle.h"
#include "core/store/settings.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"
#include "core/values/units.h"

namespace plotvista {
namespace {

constexpr float kMostLargeUnits = 9999;
constexpr const char* kTooFar = "- - -";

std::string FormatShortDistance(float metres, const LengthUnit& unit) {
  return FormatInFirstFit(unit.perMetre * metres, {"1", "2", "3", "4"}).value_or(kTooFar) + unit.glyph;
}

/// Of the unit; halves go away from zero. At great heights a float of metres does not tell them apart, and so stands
/// for the roundest number that is stored as it.
double RoundToThousandths(float metres, const LengthUnit& unit) {
  const double exact = double{metres} * unit.perMetre;
  double rounded = exact;
  for (const double parts : {1, 10, 100, 1000}) {
    rounded = std::round(exact * parts) / parts;
    if (static_cast<float>(rounded / unit.perMetre) == metres) break;
  }
  return rounded;
}

std::string FormatAltitudeAs(float metres, std::string_view pattern) {
  const LengthUnit& unit = UnitOf(ReadSettings(setting::AltitudeUnit));
  return FormatNumber(RoundToThousandths(metres, unit), pattern) + unit.glyph;
}

}  // namespace

std::string FormatDistance(float metres, DistanceUnit unit) {
  const DistanceUnits& units = UnitsOf(unit);
  if (units.IsShort(metres)) return FormatShortDistance(metres, units.small);
  return FormatInFirstFit(units.large.perMetre * metres, {"4.2", "4.1", "4", "5"}).value_or(kTooFar) +
         units.large.glyph;
}

std::string FormatTargetDistance(float metres) {
  const DistanceUnits& units = UnitsOf(ReadSettings(setting::DistanceUnit));
  if (units.IsShort(metres)) return FormatShortDistance(metres, units.small);
  const float large = units.large.perMetre * metres;
  return (large > kMostLargeUnits ? kTooFar : FormatCompactMagnitude(large)) + units.large.glyph;
}

std::string FormatInvalidDistance() {
  return std::string("- - - -") + UnitsOf(ReadSettings(setting::DistanceUnit)).large.glyph;
}

std::string FormatProjectionDistance(LatLon from, LatLon to) {
  const DistanceUnits& units = UnitsOf(ReadSettings(setting::DistanceUnit));
  const float metres = ComputeDistanceBearing(from, to).length;
  const float large = units.large.perMetre * metres;
  if (from == to || large > kMostLargeUnits) return std::string("0000.00") + units.large.glyph;
  const LengthUnit& unit = units.IsShort(metres) ? units.small : units.large;
  return FormatTwoDecimals(unit.perMetre * metres) + unit.glyph;
}

std::string FormatCompactMagnitude(float value) {
  return FormatInFirstFit(std::min(value, kMostLargeUnits), {"4.2", "4.1", "3", "4"}).value_or(kTooFar);
}

std::string FormatTwoDecimals(float value) { return FormatNumber(value, "7.2"); }

std::string FormatAltitude(float metres) { return FormatAltitudeAs(metres, "10.3"); }

std::string FormatSignedAltitude(float metres) { return FormatAltitudeAs(metres, "+010.3"); }

EntryField BuildAltitudeEntry(float metres) { return {FormatSignedAltitude(metres), "tnnnnnsnnnsss"}; }

std::optional<float> ParseAltitudeEntry(std::string_view text) {
  constexpr float kLowest = -200;
  constexpr float kHighest = 60960;
  const double units = (text.starts_with('-') ? -1 : 1) * ParseLeadingNumber(TextField(text, 1));
  const auto metres = static_cast<float>(units / UnitOf(ReadSettings(setting::AltitudeUnit)).perMetre);
  if (metres < kLowest || metres > kHighest) return std::nullopt;
  return metres;
}

std::string FormatSpeedField(std::optional<double> metresPerSecond) {
  const LengthUnit& unit = UnitOf(ReadSettings(setting::SpeedUnit));
  std::optional<std::string> number;
  if (metresPerSecond) number = FormatInFirstFit(unit.perMetre * *metresPerSecond * kSecondsPerHour, {"4.1", "3"});
  return number.value_or("- - - ") + unit.glyph;
}

}  // namespace plotvista
