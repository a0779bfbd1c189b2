#pragma once

#include "core/geodesy/position.h"
#include "navscreens/waypoints/waypoint_finder.h"
#include "search/search_hit.h"

namespace plotvista {

/// With the height of the terrain, which maps have above the sea, where the map has it; else 0.
GeodeticPosition PlaceOnTerrain(LatLon position);

/// Calls `receiver` with a waypoint for the hit. A map object gets one among the user's when it joins a route, and a
/// temporary one for the length of the call otherwise. False, without the call, when the waypoints are full.
bool HandOverHit(const SearchHit& hit, WaypointFinder::Purpose purpose, const WaypointFinder::Receiver& receiver);

}  // namespace plotvista
