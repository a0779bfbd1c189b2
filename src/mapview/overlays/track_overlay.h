#pragma once

#include "mapview/gfx/map_painter.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// One that no road, river or border of the maps has.
inline constexpr Colour kTrackColour = kPalette[15];

/// The track log, if the settings show it. While it is being recorded, it runs on to where the unit is now. A pause of
/// four hours leaves a gap.
void DrawTrackHistory(MapPainter& painter, const MapWorld& world);

}  // namespace plotvista
