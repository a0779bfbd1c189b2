#pragma once

#include "core/geodesy/position.h"
#include "forms/form_screen.h"

namespace plotvista {

/// A position on the primary display's datum, in that display's format.
std::string FormatOnOneLine(LatLon position);

/// Two rows for a WGS84 position and its height, which are shown and typed in the primary display's format and datum.
void AddPositionRows(FormScreen& form, Binding<GeodeticPosition> position, KitText heightCaption = TextId::Elevation);

}  // namespace plotvista
