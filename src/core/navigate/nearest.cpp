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

int SignalLevelIndex(int signal, bool shifted) {
  constexpr int kThresholds[] = {4, 5, 7, 8, 10, 12, 13, 18, 22, 28, 34, 43, 53, 64, 81, 102, 128, 161, 202};
  const auto reached = static_cast<int>(std::ranges::upper_bound(kThresholds, signal) - std::begin(kThresholds));
  return (reached == 0 ? 0 : reached + 1) + (shifted ? 2 : 0);
}

}  // namespace plotvista
