#pragma once

namespace plotvista {

class Shell;

/// The Mark key, and the menu lines for waypoints, routes and profiles. A `WaypointFinder` must exist.
void RegisterWaypointsAndRoutes(Shell& shell);

}  // namespace plotvista
