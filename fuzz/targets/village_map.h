#pragma once

#include <vector>

#include "mapstore/vector/map_coordinates.h"
#include "tools/mkmap/encode/container_encoder.h"

namespace plotvista::fuzz {

inline constexpr MapPoint kInVillage{9.91, -49.205};

/// The members of a base map and of a detail map, for one container. They are as few and as small as can be with a
/// layer of each kind, names, icons, and most keys that a profile can have.
const std::vector<mkmap::Member>& VillageMembers();

}  // namespace plotvista::fuzz
