#pragma once

#include <vector>

#include "core/store/route_store.h"

// Changing routes while they may be followed, and keeping them in line with their waypoints. Any thread may call these.

namespace plotvista {

/// In the order of travel.
using RoutePoints = std::vector<RoutePointRef>;

/// Empty for a route that is not in use.
RoutePoints GetRoutePoints(int route);
/// Metres.
float GetRouteLength(int route);

/// Whether a route or the go-to leads through the waypoint. Unlike the store's own marks, this also counts the points
/// that came from a search.
bool IsWaypointOnAnyWay(int slot);

/// Makes the route lead through `points`, leaving out those that are gone or too near the one before, and those beyond
/// `kMaxRoutePoints`. When it is being followed, the unit stays on the same part of it. With fewer than two points left
/// the route is emptied, its navigation ends and the result is false.
bool ReplaceRoutePoints(int route, const RoutePoints& points);
/// At the end of travel; direction and current leg stay. False for a route that is full or not in use.
bool AppendRoutePoint(int route, RoutePointRef point);
/// Each route that holds it keeps its direction.
void RemoveWaypointFromRoutes(int slot);

/// After waypoints have moved. A reversed route becomes a forward one with the same order of travel.
void RebuildRouteLegs(int route);
/// The same for all that lead to or through the waypoint, the go-to included.
void RebuildRoutesUsingWaypoint(int slot);
/// For the routes alone. Two waypoints may share a place for a moment, after a slip in typing or while a host replaces
/// one after the other, so a route that would lose a point by it waits for the next change.
void RebuildWholeRoutesUsingWaypoint(int slot);

/// Empties a route and ends its navigation. The waypoints that were made for it from search results or from the track
/// go with it, unless they are still needed.
void DeleteRoute(int route);

}  // namespace plotvista
