#include "navscreens/mapviews/path_route.h"

#include <cmath>

#include "base/text.h"
#include "core/editing/route_editing.h"
#include "core/geodesy/earth_models.h"
#include "core/store/waypoint_store.h"
#include "mapview/relief/elevations.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

/// Their numbers have two digits.
constexpr int kMostPaths = 99;

std::optional<std::string> FindFreeNamePrefix() {
  for (int path = 1; path <= kMostPaths; ++path) {
    std::string prefix = Format("P%02dT", path);
    if (!FindWaypointByNamePrefix(prefix, prefix.size())) return prefix;
  }
  return std::nullopt;
}

/// Above the ellipsoid, as those of all waypoints. Maps have them above the sea.
std::vector<float> FillPathHeights(std::span<const LatLon> path, float height) {
  std::vector<float> heights;
  for (const std::optional<int> terrain : SampleElevations(path)) {
    if (terrain) height = static_cast<float>(*terrain) + GetGeoidHeight(path[heights.size()]);
    heights.push_back(height);
  }
  return heights;
}

}  // namespace

std::optional<int> SavePathAsRoute(std::span<const LatLon> path, float fallbackHeight) {
  // The terrain is read from files, so before the lock is taken.
  const std::vector<float> heights = FillPathHeights(path, std::round(fallbackHeight));

  const Lock lock = LockGlobalData();
  const std::optional<int> route = FindFreeRoute();
  const std::optional<std::string> prefix = FindFreeNamePrefix();
  if (!route || !prefix || std::ssize(path) > kUserWaypointCount - CountUserWaypoints()) return std::nullopt;

  RoutePoints points;
  for (std::size_t i = 0; i < path.size(); ++i) {
    points.push_back({*AddWaypoint({.name = WaypointName(*prefix + Format("%02zu", i + 1)),
                                    .position = path[i],
                                    .altitude = heights[i],
                                    .timeStamp = ToTimeStamp(GetGpsTime())})});
  }
  if (ReplaceRoutePoints(*route, points)) return route;
  for (const RoutePointRef& point : points) DeleteWaypoint(point.slot);
  return std::nullopt;
}

}  // namespace plotvista
