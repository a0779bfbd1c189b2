#pragma once

#include <optional>
#include <span>
#include <vector>

#include "core/geodesy/position.h"

// The height of the ground, from the finest terrain of the loaded maps. These may be called without a map, too. Main
// thread only.

namespace plotvista {

bool HasReliefLayer();

/// Whole metres; nothing where there is no terrain.
std::optional<int> SampleReliefElevation(LatLon position);
std::vector<std::optional<int>> SampleElevations(std::span<const LatLon> positions);

}  // namespace plotvista
