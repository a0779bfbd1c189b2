#pragma once

#include <functional>
#include <optional>
#include <string>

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

/// False when it wants no more.
using TakeObject = std::function<bool(const MapObject&)>;

/// Hands over the objects that the map shows near a pixel of its image, in the order in which the layers are inspected.
/// `margin` widens the search, in pixels.
void VisitObjectsAt(MapWorld& world, Point pixel, int margin, const TakeObject& take);

}  // namespace plotvista
