#pragma once

#include <optional>
#include <span>

#include "core/geodesy/position.h"

namespace plotvista {

/// Makes the first free route of a path, through new waypoints named P01T01, P01T02 ... They get the terrain's heights;
/// where it has none, that of the point before, and at the start `fallbackHeight`. Gives the route; nothing, with
/// nothing created, when there is no room for it or it has no leg.
std::optional<int> SavePathAsRoute(std::span<const LatLon> path, float fallbackHeight);

}  // namespace plotvista
