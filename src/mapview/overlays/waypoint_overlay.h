#pragma once

#include <map>
#include <optional>
#include <vector>

#include "mapview/gfx/map_painter.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// Draws the icons of waypoints and of a job's features, each of which it reads from the icon set only once.
class WaypointIcons {
 public:
  void DrawWaypointIcon(MapPainter& painter, Point centre, int symbol);

 private:
  std::map<int, Surface> pictures_;
};

/// The user's waypoints and the target of a track-back with their names, if the settings show waypoints. Those of
/// `route` lie on top.
void DrawWaypointIcons(MapPainter& painter, const MapWorld& world, WaypointIcons& icons, std::optional<int> route);

/// The slots of the three waypoints nearest to a pixel of the map image, the nearest first; none beyond 4 pixels, nor
/// while the settings hide them.
std::vector<int> PickWaypointIcons(const MapWorld& world, Point pixel);

}  // namespace plotvista
