#pragma once

#include <cstdint>

#include "core/geodesy/position.h"

namespace plotvista {

inline constexpr double kMercatorUnitsPerRadian = 3.1855e8;
/// At the equator; elsewhere a metre takes 1 / cos(latitude) times as many units.
inline constexpr double kMercatorUnitsPerMetre = 50;

/// The track log's plane: spherical Mercator in whole units of about 2 cm, x east and y north of 0 N 0 E.
struct MercatorPoint {
  std::int32_t x = 0;
  std::int32_t y = 0;

  bool operator==(const MercatorPoint&) const = default;
};

/// The position is first narrowed to float, as the track log holds it, and its latitude limited to 89 degrees.
MercatorPoint PositionToMercator(LatLon position);
LatLon MercatorToPosition(MercatorPoint point);

/// A difference of two x values, taken the shorter way round the earth.
double WrapMercatorX(double difference);

}  // namespace plotvista
