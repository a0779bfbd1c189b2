#include "core/navigate/nearest.h"

#include <algorithm>
#include <cmath>

#include "core/store/fix_store.h"
#include "core/store/waypoint_store.h"

namespace plotvista {

float ComputeDistanceKey(LatLon from, LatLon to) {
  // Four times the haversine, which keeps its precision for points that are close together.
  const double north = std::sin((to.latitude - from.latitude) / 2);
  const double east = std::sin((to.longitude - from.longitude) / 2);
  return static_cast<float>(4 * (north * north + std::cos(from.latitude) * std::cos(to.latitude) * east * east));
}

std::vector<int> SortWaypointsByDistance(LatLon from) {
  std::vector<int> slots = GetSortedWaypointList();
  std::array<float, kUserWaypointCount> keys{};
  for (const int slot : slots) {
    if (const auto waypoint = GetWaypoint(slot)) keys[slot] = ComputeDistanceKey(from, waypoint->position);
  }
  std::ranges::stable_sort(slots, {}, [&keys](int slot) { return keys[slot]; });
  return slots;
}

std::vector<int> SortWaypointsByDistanceFromFix() {
  const auto fix = GetCurrentFix();
  return fix ? SortWaypointsByDistance(fix->position) : std::vector<int>();
}

}  // namespace plotvista
