#include "core/geodesy/datum.h"

#include <array>
#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

using Rotation = std::array<std::array<double, 3>, 3>;

/// Rz Ry Rx in full: the small-angle form is not orthogonal, so its transpose would not undo it.
Rotation RotationOf(const DatumRecord& datum) {
  constexpr double kArcSecond = ToRadians(1.0 / 3600);
  const double sx = std::sin(datum.rX * kArcSecond), cx = std::cos(datum.rX * kArcSecond);
  const double sy = std::sin(datum.rY * kArcSecond), cy = std::cos(datum.rY * kArcSecond);
  const double sz = std::sin(datum.rZ * kArcSecond), cz = std::cos(datum.rZ * kArcSecond);
  return {{{cz * cy, cz * sy * sx + cx * sz, sz * sx - cz * cx * sy},
           {-cy * sz, cz * cx - sz * sy * sx, cx * sz * sy + cz * sx},
           {sy, -cy * sx, cy * cx}}};
}

double ScaleOf(const DatumRecord& datum) { return 1 + datum.scalePpm * 1e-6; }

bool IsWgs84(const DatumRecord& datum) {
  return datum == DatumRecord{.name = datum.name, .letteringClass = datum.letteringClass};
}

}  // namespace

GeodeticPosition ConvertFromWgs84(const GeodeticPosition& position, const DatumRecord& datum) {
  if (IsWgs84(datum)) return position;
  const Ecef p = GeodeticToEcef(position);
  const Rotation r = RotationOf(datum);
  const auto turned = [&](int row) { return ScaleOf(datum) * (r[row][0] * p.x + r[row][1] * p.y + r[row][2] * p.z); };
  return EcefToGeodeticOnEllipsoid({datum.dX + turned(0), datum.dY + turned(1), datum.dZ + turned(2)}, datum.ellipsoid);
}

GeodeticPosition ConvertToWgs84(const GeodeticPosition& position, const DatumRecord& datum) {
  if (IsWgs84(datum)) return position;
  const Ecef onDatum = GeodeticToEcef(position, datum.ellipsoid);
  const Ecef p{onDatum.x - datum.dX, onDatum.y - datum.dY, onDatum.z - datum.dZ};
  const Rotation r = RotationOf(datum);
  const auto turnedBack = [&](int column) {
    return (r[0][column] * p.x + r[1][column] * p.y + r[2][column] * p.z) / ScaleOf(datum);
  };
  return EcefToGeodeticWgs84({turnedBack(0), turnedBack(1), turnedBack(2)});
}

}  // namespace plotvista
