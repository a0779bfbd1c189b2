#include "core/coords/utm_text.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "core/coords/lat_lon_text.h"
#include "core/coords/national_grids.h"
#include "core/coords/notation.h"
#include "core/geodesy/projections/utm.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"

namespace plotvista {
namespace {

constexpr Range kLatitudes{ToRadians(-80.5), ToRadians(84.5)};
constexpr GridDigits kEasting{6, 0};
constexpr GridDigits kNorthing{7, 0};

std::optional<PositionLines> FormatUtm(LatLon position, const CoordinateSystem& system) {
  const auto utm = ToUtm(position, system.datum.ellipsoid);
  if (!utm) return std::nullopt;
  return PositionLines{
      FormatFixedWidthInt(utm->zone, 2) + ' ' + kEasting.Format(utm->easting) + HemisphereLetter(Axis::Longitude),
      kNorthing.Format(utm->northing) + HemisphereLetter(Axis::Latitude)};
}

std::optional<LatLon> ParseUtmEntry(const PositionLines& lines, const CoordinateSystem& system) {
  const auto zone = ParseUtmZone(lines[0]);
  if (!zone) return std::nullopt;
  const GridPoint typed{kEasting.Parse(TextField(lines[0], 3)), kNorthing.Parse(lines[1])};
  const auto positionAt = [&](double east, double north) {
    return FromUtm(*zone, system.utmHemisphere == Hemisphere::South, {typed.easting + east, typed.northing + north},
                   system.datum.ellipsoid);
  };
  for (const double east : {-kEdgeTolerance, kEdgeTolerance}) {
    for (const double north : {-kEdgeTolerance, kEdgeTolerance}) {
      const auto near = positionAt(east, north);
      if (near && kLatitudes.Contains(near->latitude) && UtmZoneOf(*near) == *zone) return positionAt(0, 0);
    }
  }
  return std::nullopt;
}

PositionLines UtmMasks(const CoordinateSystem&) { return {"nns" + kEasting.Mask() + 's', kNorthing.Mask() + 's'}; }

}  // namespace

const Notation kUtmNotation{FormatUtm, ParseUtmEntry, UtmMasks};

std::optional<UtmReference> ToUtm(LatLon position, const Ellipsoid& ellipsoid) {
  if (!kLatitudes.Contains(position.latitude) || !std::isfinite(position.longitude)) return std::nullopt;
  const int zone = UtmZoneOf(position);
  const auto point = Project(UtmProjection(zone), position, ellipsoid);
  // Only an ellipsoid far from the earth's gives numbers that do not fit.
  if (!point || std::abs(point->easting) >= kUtmFalseEasting - kSquareMetres ||
      std::abs(point->northing) >= kUtmSouthFalseNorthing) {
    return std::nullopt;
  }
  Millimetres northing = ToMillimetres(point->northing);
  // A southern position stays south of the equator, however near.
  if (position.latitude < 0) northing = ToMillimetres(kUtmSouthFalseNorthing) + std::min<Millimetres>(northing, -1);
  return UtmReference{zone, ToMillimetres(point->easting + kUtmFalseEasting), northing};
}

std::optional<LatLon> FromUtm(int zone, bool south, GridPoint point, const Ellipsoid& ellipsoid) {
  return Unproject(UtmProjection(zone),
                   {point.easting - kUtmFalseEasting, point.northing - (south ? kUtmSouthFalseNorthing : 0)},
                   ellipsoid);
}

std::optional<int> ParseUtmZone(std::string_view line) {
  const auto zone = static_cast<int>(ParseDigits(TextField(line, 0, 2)));
  if (zone < 1 || zone > kUtmZoneCount) return std::nullopt;
  return zone;
}

}  // namespace plotvista
