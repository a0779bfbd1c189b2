#pragma once

#include <optional>

#include "core/store/setting_values.h"
#include "mapview/gfx/map_painter.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// How far above the unit the horizontal profile cuts the map, in pixels.
inline constexpr int kTerrainMarkerHeight = 59;

/// Which of the two terrain profiles the map page has below the map. One that the user has chosen also needs the data
/// fields, Track Up, and terrain in the view.
std::optional<MapPaneMode> ShownProfile(const MapWorld& world);

/// Shows where that profile lies: a line up from the unit, ending in a bar or in an arrowhead.
void DrawTerrainMarker(MapPainter& painter, const MapWorld& world, LatLon unit);

}  // namespace plotvista
