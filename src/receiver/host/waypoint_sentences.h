#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/store/waypoint_record.h"

// Waypoints as "$PQVWWPL" sentences: position on WGS84, ellipsoidal height, name, long name and icon. `fields` is what
// follows the first comma, with or without a checksum. Any thread may call these.

namespace plotvista {

/// One for each of the user's waypoints, in the order of their slots.
std::vector<std::string> BuildWaypointSentences();

struct SentWaypoint {
  WaypointRecord record;
  std::string longName;  ///< Empty to leave it as it is.
};

/// Nothing for a value out of range. A number of fewer than four digits becomes a site ID, unless the unit has a
/// waypoint of that very name.
std::optional<SentWaypoint> ScanWaypointSentence(std::string_view fields);

/// How the unit's waypoint of the same name compares, as far as a sentence can tell.
enum class StoredForm { None, Same, Other };
StoredForm CompareWithStored(const SentWaypoint& waypoint);

/// There is room for fewer long names than waypoints.
enum class StoredPart { All, AllButLongName, None };
/// Adds the waypoint, or replaces the one of that name.
StoredPart StoreSentWaypoint(SentWaypoint waypoint);

/// Both in one. False unless all of the waypoint is stored.
bool ParseWaypointSentence(std::string_view fields);

/// False when there is no such waypoint, and when a route or the navigation uses it.
bool DeleteWaypointByName(std::string_view fields);

/// The waypoint that a name field means: the one that an upload of that name would replace.
std::optional<int> FindUploadedWaypoint(std::string_view nameField);

}  // namespace plotvista
