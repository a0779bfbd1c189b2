#pragma once

#include <functional>
#include <optional>

#include "core/geodesy/position.h"

namespace plotvista {

struct RouteView {
  LatLon centre;
  int zoomLevel = 0;
};

/// The view of the map that shows all of a route's points; nothing when the route has none.
/// `findZoomLevelForScale` is the map's: the level nearest to a scale in metres, negative beyond `coarsestLevel`.
std::optional<RouteView> FitPointsInView(int route, const std::function<int(double)>& findZoomLevelForScale,
                                         int coarsestLevel);

}  // namespace plotvista
