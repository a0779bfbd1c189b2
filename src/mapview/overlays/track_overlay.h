#pragma once

#include "mapview/gfx/map_painter.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// A violet outside the maps' palette, so that no road or border is taken for the track.
inline constexpr Colour kTrackColour = Colour::Rgb(128, 0, 208);

/// The track log, if the settings show it. While it is being recorded, a dashed line leads on to where the unit is now.
/// Where nothing was recorded for four hours, it has a gap.
void DrawTrackHistory(MapPainter& painter, const MapWorld& world);

}  // namespace plotvista
