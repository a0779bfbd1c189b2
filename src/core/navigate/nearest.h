#pragma once

#include <vector>

#include "core/geodesy/position.h"

namespace plotvista {

/// 2 (1 - cos c) for the central angle c: it grows with the distance, from 0 to 4 at the antipode.
float ComputeDistanceKey(LatLon from, LatLon to);

/// The slots of the user's waypoints, nearest first.
std::vector<int> SortWaypointsByDistance(LatLon from);
/// Empty without a current fix.
std::vector<int> SortWaypointsByDistanceFromFix();

}  // namespace plotvista
