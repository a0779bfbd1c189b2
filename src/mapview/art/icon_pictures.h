#pragma once

#include <optional>

#include "mapstore/icons/icon_sets.h"
#include "platform/display/surface.h"

namespace plotvista {

/// White is transparent in an icon that has a mask. Nothing for one of more than 4 bits a pixel, or with too few bytes.
std::optional<Surface> IconPicture(const IconBitmap& icon);

/// Reads the icon from the open set of that kind.
std::optional<Surface> ReadIconPicture(IconSetKind kind, int position);

/// For waypoints and a job's features: from the waypoint icon set if it has that number, else the built-in symbol, else
/// the plain one.
Surface GetWaypointIconImage(int number);

}  // namespace plotvista
