#include "core/coords/lat_lon_text.h"

#include <cmath>
#include <cstdint>
#include <span>

#include "base/angles.h"
#include "core/coords/notation.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"
#include "core/text/unit_glyphs.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

/// A field after the whole degrees.
struct Subdivision {
  char separator;  ///< Stands before it
  std::string_view mask;
  std::uint64_t parts;  ///< In one unit of the field before
};

struct AngleLayout {
  std::span<const Subdivision> fields;
  bool endsInDegreeMark = false;

  std::uint64_t StepsPerDegree() const {
    std::uint64_t steps = 1;
    for (const Subdivision& field : fields) steps *= field.parts;
    return steps;
  }
};

AngleLayout LayoutOf(LatLonFormat style) {
  constexpr Subdivision kMinutes{glyph::kDegrees, "kn", 60};
  constexpr Subdivision kSeconds{'\'', "kn", 60};
  constexpr Subdivision kFiveDecimals{'.', "nnnnn", 100000};
  static constexpr Subdivision kDegMin3[] = {kMinutes, {'.', "nnn", 1000}};
  static constexpr Subdivision kDegMin2[] = {kMinutes, {'.', "nn", 100}};
  static constexpr Subdivision kDegMinSec[] = {kMinutes, kSeconds};
  static constexpr Subdivision kDegMinSec5[] = {kMinutes, kSeconds, kFiveDecimals};
  static constexpr Subdivision kDeg5[] = {kFiveDecimals};
  switch (style) {
    case LatLonFormat::DegMin3: return {kDegMin3};
    case LatLonFormat::DegMin2: return {kDegMin2};
    case LatLonFormat::DegMinSec: return {kDegMinSec};
    case LatLonFormat::Deg5: return {kDeg5, true};
    case LatLonFormat::DegMinSec5: break;
  }
  return {kDegMinSec5};
}

std::string_view DegreesMask(Axis axis) { return axis == Axis::Latitude ? "mn" : "hnn"; }

std::string MaskOf(Axis axis, LatLonFormat style) {
  const AngleLayout layout = LayoutOf(style);
  std::string mask(DegreesMask(axis));
  for (const Subdivision& field : layout.fields) (mask += 's') += field.mask;
  return mask + (layout.endsInDegreeMark ? "st" : "t");
}

std::optional<PositionLines> FormatLatLon(LatLon position, const CoordinateSystem& system) {
  if (!std::isfinite(position.latitude) || !std::isfinite(position.longitude)) return std::nullopt;
  return PositionLines{FormatLatLonAngle(position.latitude, Axis::Latitude, system.style),
                       FormatLatLonAngle(position.longitude, Axis::Longitude, system.style)};
}

std::optional<LatLon> ParseLatLon(const PositionLines& lines, const CoordinateSystem& system) {
  const auto latitude = ParseLatLonEntry(lines[0], Axis::Latitude, system.style);
  const auto longitude = ParseLatLonEntry(lines[1], Axis::Longitude, system.style);
  if (!latitude || !longitude) return std::nullopt;
  return LatLon{*latitude, *longitude};
}

PositionLines LatLonMasks(const CoordinateSystem& system) {
  return {MaskOf(Axis::Latitude, system.style), MaskOf(Axis::Longitude, system.style)};
}

}  // namespace

const Notation kLatLonNotation{FormatLatLon, ParseLatLon, LatLonMasks};

std::string FormatLatLonAngle(double angle, Axis axis, LatLonFormat style) {
  const AngleLayout layout = LayoutOf(style);
  std::uint64_t unit = layout.StepsPerDegree();
  const std::uint64_t steps = std::llround(std::abs(ToDegrees(angle)) * unit);

  std::string text = FormatFixedWidthInt(steps / unit, static_cast<int>(DegreesMask(axis).size()));
  for (const Subdivision& field : layout.fields) {
    unit /= field.parts;
    text += field.separator + FormatFixedWidthInt(steps / unit % field.parts, static_cast<int>(field.mask.size()));
  }
  if (layout.endsInDegreeMark) text += glyph::kDegrees;
  return text + HemisphereLetter(axis, angle < 0);
}

EntryField BuildLatLonEntry(double angle, Axis axis, LatLonFormat style) {
  return {FormatLatLonAngle(angle, axis, style), MaskOf(axis, style)};
}

std::optional<double> ParseLatLonEntry(std::string_view text, Axis axis, LatLonFormat style) {
  const AngleLayout layout = LayoutOf(style);
  std::size_t position = DegreesMask(axis).size();
  std::uint64_t steps = ParseDigits(TextField(text, 0, position));
  for (const Subdivision& field : layout.fields) {
    steps = steps * field.parts + ParseDigits(TextField(text, position + 1, field.mask.size()));
    position += 1 + field.mask.size();
  }
  const double degrees = static_cast<double>(steps) / layout.StepsPerDegree();
  if (degrees > (axis == Axis::Latitude ? 90 : 180)) return std::nullopt;
  const bool negative =
      TextField(text, position + (layout.endsInDegreeMark ? 1 : 0)).starts_with(HemisphereLetter(axis, true));
  return ToRadians(negative ? -degrees : degrees);
}

char HemisphereLetter(Axis axis, bool negative) {
  const TextId northSouth = negative ? TextId::SouthLetter : TextId::NorthLetter;
  const TextId eastWest = negative ? TextId::WestLetter : TextId::EastLetter;
  const std::string_view letter = Text(axis == Axis::Latitude ? northSouth : eastWest);
  return letter.empty() ? ' ' : letter.front();
}

}  // namespace plotvista
