#pragma once

#include <optional>
#include <string_view>

#include "search/search_hit.h"

namespace plotvista {

/// Nothing for a free slot.
std::optional<SearchHit> DescribeWaypoint(int slot);

/// The user's waypoints whose names begin with `prefix`, in alphabetical order. Case does not count.
SearchHits FindWaypointsByName(std::string_view prefix);
/// All of them, nearest to `origin` first; by default to the current fix.
SearchHits FindNearestWaypoints(std::optional<LatLon> origin = {});

}  // namespace plotvista
