#pragma once

#include <string_view>

// The icons that the user can give a waypoint. The host link names them by codes of one or two small letters.

namespace plotvista {

inline constexpr int kWaypointIconCount = 42;

/// In the current language. A number without an icon counts as 0, here and below.
std::string_view GetWaypointIconName(int number);
std::string_view GetWaypointIconCode(int number);
/// Case counts; 0 for an unknown code. "zz" gives 105, a symbol of the map that the user cannot choose.
int FindWaypointIconByCode(std::string_view code);

}  // namespace plotvista
