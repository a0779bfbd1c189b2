#pragma once

#include <functional>

namespace plotvista {

/// Discards everything that is stored, so that the program starts again with its defaults.
void ClearMemoryAndRestart(const std::function<void()>& requestRestart);

/// Also ends a track-back, which would have nothing left to follow.
void ClearTrackLogAndRedraw();

/// Both end the navigation of a go-to or route.
void ClearAllWaypointsAndRoutes();
void ClearAllRoutes();

}  // namespace plotvista
