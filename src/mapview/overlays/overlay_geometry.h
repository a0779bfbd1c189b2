#pragma once

#include "mapview/geometry/clipping.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// Whether a pixel lies in the map image, at least `margin` from its border. Symbols keep the default margin.
constexpr bool IsInMapArea(Point pixel, int margin = 8) {
  return pixel.x >= margin && pixel.x < kMapImageRect.right - margin && pixel.y >= margin &&
         pixel.y < kMapImageRect.bottom - margin;
}

/// The line between two positions in pixels of the map image. It goes the short way round, over the date line if need
/// be.
Segment ProjectLeg(const MapWorld& world, LatLon from, LatLon to);

}  // namespace plotvista
