#include "core/coords/position_text.h"

#include "base/angles.h"
#include "core/coords/format_table.h"
#include "core/coords/national_grids.h"
#include "core/geodesy/projections/utm.h"

namespace plotvista {
namespace {

/// Radians, about 6 cm: keeps a default position clear of the equator and the prime meridian.
constexpr double kHair = 1e-8;
constexpr LatLon kNearZero{kHair, -kHair};

LatLon DefaultPosition(const CoordinateSystem& system) {
  if (const NationalGrid* grid = FindNationalGrid(system)) return grid->defaultPosition;
  const bool hasUtmZones = system.format == CoordinateFormat::Utm || system.format == CoordinateFormat::Mgrs ||
                           system.format == CoordinateFormat::Usng;
  return hasUtmZones ? LatLon{kHair, UtmCentralMeridian(1)} : kNearZero;
}

LatLon EntryStartPosition(const CoordinateSystem& system) {
  LatLon position = DefaultPosition(system);
  if (system.format == CoordinateFormat::French) position.latitude = ToRadians(49);  // Near Paris, in every zone
  return position;
}

/// `read`, but where a line was not typed, with the metres of `before` that its coarse digits leave out.
LatLon KeepMetresNotShown(LatLon read, LatLon before, const std::array<std::optional<std::string>, 2>& typed,
                          const CoordinateSystem& system) {
  CoordinateSystem full = system;
  full.precision = 0;
  PositionLines lines = FormatPosition(read, full).value();
  const PositionLines linesBefore = FormatPosition(before, full).value();
  for (const std::size_t line : {0, 1}) {
    if (!typed[line]) lines[line] = linesBefore[line];
  }
  const std::optional<LatLon> kept = ParseCoordinateEntry(lines, full);
  // Digits that were rounded up can belong to the next square.
  return kept && FormatPosition(*kept, system) == FormatPosition(read, system) ? *kept : read;
}

}  // namespace

std::optional<PositionLines> FormatPosition(LatLon position, const CoordinateSystem& system) {
  const FormatDescription* description = FindFormat(system.format);
  if (description == nullptr) return std::nullopt;
  if (auto lines = description->notation->format(position, system)) return lines;
  return PositionLines{std::string(Text(TextId::Invalid)), std::string(Text(description->errorName))};
}

std::optional<CoordinateEntry> BuildCoordinateEntry(LatLon position, const CoordinateSystem& system) {
  const FormatDescription* description = FindFormat(system.format);
  if (description == nullptr) return std::nullopt;
  const Notation& notation = *description->notation;

  std::optional<PositionLines> lines = notation.format(position, system);
  if (!lines && system.format == CoordinateFormat::UserGrid) {
    lines = ZeroUserGridLines();
    position = notation.parse(*lines, system).value_or(position);
  } else if (!lines) {
    position = EntryStartPosition(system);
    lines = notation.format(position, system);
  }
  // Even the start position fails on a user datum with an absurd ellipsoid.
  const auto [first, second] = lines.value_or(PositionLines{});
  const PositionLines masks = notation.masks(system);
  const bool mayBeNegative = system.format == CoordinateFormat::UserGrid;
  return CoordinateEntry{{{{first, masks[0], mayBeNegative}, {second, masks[1], mayBeNegative}}}, position};
}

std::optional<LatLon> CoordinateEntry::Read(const std::array<std::optional<std::string>, 2>& typed,
                                            const CoordinateSystem& system) const {
  std::optional<LatLon> read =
      ParseCoordinateEntry({typed[0].value_or(lines[0].text), typed[1].value_or(lines[1].text)}, system);
  if (read && system.precision > 0) return KeepMetresNotShown(*read, position, typed, system);
  if (!read || system.format != CoordinateFormat::LatLon) return read;
  if (!typed[0]) read->latitude = position.latitude;
  if (!typed[1]) read->longitude = position.longitude;
  return read;
}

std::optional<LatLon> ParseCoordinateEntry(const PositionLines& lines, const CoordinateSystem& system) {
  const FormatDescription* description = FindFormat(system.format);
  return description != nullptr ? description->notation->parse(lines, system) : std::nullopt;
}

GridOrigin GetGridOrigin(const CoordinateSystem& system) {
  const FormatDescription* description = FindFormat(system.format);
  if (description == nullptr || system.format == CoordinateFormat::Usng) return {kNearZero, {}};
  return {DefaultPosition(system), Text(description->name)};
}

}  // namespace plotvista
