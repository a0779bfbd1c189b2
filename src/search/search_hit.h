#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "core/geodesy/position.h"
#include "mapstore/vector/map_db_format.h"

namespace plotvista {

/// Something that a search has found: a waypoint of the user's, or an object of the map.
struct SearchHit {
  std::string name;
  /// A waypoint's message, or what kind of object the map takes it for. May be empty.
  std::string description;
  LatLon position;                   ///< WGS84
  std::optional<int> slot;           ///< Of a waypoint
  std::optional<std::size_t> layer;  ///< Of a map object
  FeatureAddress address;            ///< Of a map object; of one piece, when it has several
};

using SearchHits = std::vector<SearchHit>;

}  // namespace plotvista
