#pragma once

namespace plotvista {

/// Starts a go-to to what is under the cursor: a point of the map, else a waypoint, else the spot itself.
void GoToMapPosition();

}  // namespace plotvista
