#pragma once

namespace plotvista {

/// Both end the navigation of a go-to or route.
void ClearAllWaypointsAndRoutes();
void ClearAllRoutes();

}  // namespace plotvista
