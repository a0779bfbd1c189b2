#pragma once

#include <string_view>

#include "core/geodesy/position.h"
#include "kit/widget.h"

// What lists of waypoints and search results do to a row, with the questions that go with it. All are modal.

namespace plotvista {

/// Replacing a go-to or the backtrack is asked about in either case.
enum class GotoQuestion { Ask, Skip };

/// Goes to a stored waypoint. Then `owner` closes, and the Next Page key takes the user back to the pages. False, with
/// nothing changed, when the user declines or the go-to cannot start.
bool StartGoto(KitWidget& owner, int slot, GotoQuestion question = GotoQuestion::Ask);
/// The same for a place that is no waypoint.
bool StartGoto(KitWidget& owner, std::string_view name, LatLon position, GotoQuestion question = GotoQuestion::Ask);

/// Asks, takes the waypoint out of the routes and the go-to, and deletes it. False when the user declines.
bool AskAndDeleteWaypoint(int slot);

}  // namespace plotvista
