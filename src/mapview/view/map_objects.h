#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mapview/world/map_world.h"

namespace plotvista {

/// A named feature of the map.
struct MapObject {
  std::string name;
  std::size_t layer = 0;
  GeometryKind kind{};
  FeatureAddress address;
  std::optional<LatLon> position;  ///< Of a point or a point of interest.
};

/// Up to five of the objects that the map shows near a pixel of its image, in the order in which the layers are
/// inspected. Each name comes once, except those of points of interest. `margin` widens the search, in pixels.
std::vector<MapObject> CollectObjectsAt(MapWorld& world, Point pixel, int margin);

}  // namespace plotvista
