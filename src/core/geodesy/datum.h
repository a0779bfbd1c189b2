#pragma once

#include <cstdint>
#include <span>

#include "base/bounded_text.h"
#include "core/geodesy/ellipsoid.h"
#include "core/geodesy/position.h"

namespace plotvista {

/// A datum's ellipsoid and the similarity transform from WGS84 *to* the datum, with coordinate-frame rotations. Most
/// published tables give the opposite direction, and so the opposite signs.
struct DatumRecord {
  BoundedText<8> name;  ///< Five characters, filled with blanks
  Ellipsoid ellipsoid = kWgs84Ellipsoid;
  double dX = 0, dY = 0, dZ = 0;  ///< Metres
  /// The datum's class. Bit n is set when its MGRS squares have the current row letters under lettering rule n.
  std::int32_t letteringClass = 0;
  double rX = 0, rY = 0, rZ = 0;  ///< Arc-seconds
  double scalePpm = 0;            ///< The scale's difference from 1, parts per million

  bool operator==(const DatumRecord&) const = default;
};

inline constexpr int kDatumCount = 76;
inline constexpr int kWgs84DatumIndex = 0;
/// Stands for one of the user's two datums; the built-in row only gives it its name in the lists.
inline constexpr int kUserDatumIndex = 71;

/// In the order of the indexes that the settings hold.
std::span<const DatumRecord, kDatumCount> BuiltInDatums();

/// Each is the exact inverse of the other. On WGS84 itself the position comes back bit for bit.
GeodeticPosition ConvertFromWgs84(const GeodeticPosition& position, const DatumRecord& datum);
GeodeticPosition ConvertToWgs84(const GeodeticPosition& position, const DatumRecord& datum);

}  // namespace plotvista
