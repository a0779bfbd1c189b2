#pragma once

#include "mapstore/config/map_info.h"
#include "mapview/geometry/view_transform.h"
#include "mapview/gfx/map_painter.h"

// What a map draws of itself, apart from its features. Each does nothing for a map to which it does not apply.

namespace plotvista {

/// Blanks the box of a regional map that is drawn: white on land, and in its own background colour at sea.
void DrawMapBackground(MapPainter& painter, const ViewTransform& view, const MapInfo& map, bool marine);

/// Shows where a regional map lies.
void DrawMapOutline(MapPainter& painter, const ViewTransform& view, const MapInfo& map);

/// Frames the sheet that is shown.
void DrawLayerControlFrame(MapPainter& painter, const ViewTransform& view, const MapInfo& map);

}  // namespace plotvista
