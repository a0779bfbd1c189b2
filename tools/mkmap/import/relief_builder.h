#pragma once

#include <vector>

#include "mapstore/container/map_containers.h"
#include "tools/mkmap/encode/container_encoder.h"
#include "tools/mkmap/import/height_grid.h"

namespace plotvista::mkmap {

/// Adds the terrain to the members that `BuildMap` made for that slot: a tile file at the grid's own resolution,
/// coarser ones for the wider zoom levels, and their configuration.
Result<void> AddRelief(std::vector<Member>& members, const HeightGrid& grid, ContainerSlot slot);

}  // namespace plotvista::mkmap
