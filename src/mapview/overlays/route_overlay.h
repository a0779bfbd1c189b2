#pragma once

#include <span>

#include "mapview/overlays/waypoint_overlay.h"

namespace plotvista {

/// The route being followed or the leg of the go-to, and the line from the unit to the target, as far as the settings
/// ask for them.
void DrawNavigationLines(MapPainter& painter, const MapWorld& world, WaypointIcons& icons);

/// The legs of a route, with its current one marked.
void DrawRouteLines(MapPainter& painter, const MapWorld& world, int route);

/// A line through the points, with a symbol on each.
void DrawPathOverlay(MapPainter& painter, const MapWorld& world, WaypointIcons& icons, std::span<const LatLon> path);

}  // namespace plotvista
