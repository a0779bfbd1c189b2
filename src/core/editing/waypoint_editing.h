#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/store/waypoint_record.h"

// Making and naming waypoints. Any thread may call these.

namespace plotvista {

/// Stores a waypoint with the present time, in `slot` or else in the first free one of the user's, and gives the slot;
/// nothing when they are all taken. A name of more than 8 characters also becomes its long name, and so does one whose
/// first 8 are another waypoint's: the record then gets a free name.
std::optional<int> CreateWaypointRecord(std::optional<int> slot, const GeodeticPosition& wgs84, std::string_view name,
                                        int icon = 0);

/// The long name where that is a name and not a message, else the short one. Empty for a free slot.
std::string GetWaypointDisplayName(int slot);

/// `base` and the lowest number of three digits, from 001, that makes a name which no waypoint has.
WaypointName FindFreeWaypointName(std::string_view base);

/// Goes to a stored waypoint, and frees the temporary points of earlier go-tos. False, with nothing changed, for a
/// free slot and on a unit that has never had a position.
bool ReplaceGoTo(int slot);
/// The same for a place that is no waypoint, which is kept in one of the two temporary slots.
bool GoToPlace(std::string_view name, LatLon position, int slot = kTemporaryGoToSlot);

}  // namespace plotvista
