#pragma once

#include "core/geodesy/position.h"
#include "forms/form_screen.h"

namespace plotvista {

/// A position on the primary display's datum, in that display's format.
std::string FormatOnOneLine(LatLon position);

/// Two rows for a WGS84 position and its height, which are shown and typed in the primary display's format and datum.
/// `onTyped` hears what has been typed before the position is set. A place that is only stepped through is set as it
/// was.
void AddPositionRows(
    FormScreen& form, Binding<GeodeticPosition> position, KitText heightCaption = TextId::Elevation,
    std::function<void(PartsOfPosition)> onTyped = [](PartsOfPosition) {});

}  // namespace plotvista
