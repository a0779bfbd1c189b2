#pragma once

#include "mapview/gfx/map_canvas.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// Clears the canvas and draws the features that meet `rect`, with their labels, as the world's view and the
/// visibility of its layers have it.
void DrawMapGroups(MapWorld& world, MapCanvas& canvas, Rect rect);

}  // namespace plotvista
