#include "mapview/relief/elevations.h"

#include "mapview/world/map_world.h"

namespace plotvista {

bool HasReliefLayer() { return MapWorld::Exists() && MapWorld::Instance().Relief(); }

std::optional<int> SampleReliefElevation(LatLon position) {
  return HasReliefLayer() ? MapWorld::Instance().Relief()->SampleReliefElevation(ToMapPoint(position)) : std::nullopt;
}

std::vector<std::optional<int>> SampleElevations(std::span<const LatLon> positions) {
  std::vector<std::optional<int>> elevations;
  for (const LatLon position : positions) elevations.push_back(SampleReliefElevation(position));
  return elevations;
}

}  // namespace plotvista
