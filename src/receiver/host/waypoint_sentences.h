#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Waypoints as "$PQVWWPL" sentences: position on WGS84, ellipsoidal height, name, long name and icon. `fields` is what
// follows the first comma, with or without a checksum. Any thread may call these.

namespace plotvista {

/// One for each of the user's waypoints, in the order of their slots.
std::vector<std::string> BuildWaypointSentences();

/// Adds the waypoint, or replaces the one of that name. A name of fewer than four characters becomes a site ID.
/// False, with nothing changed, for a value out of range and when the table is full.
bool ParseWaypointSentence(std::string_view fields);

/// False when there is no such waypoint, and when a route or the navigation uses it.
bool DeleteWaypointByName(std::string_view fields);

/// The waypoint that a name field means: the one of that name, else the one that an upload of that name would make.
std::optional<int> FindUploadedWaypoint(std::string_view nameField);

}  // namespace plotvista
