#include "search/waypoint_search.h"

#include <algorithm>

#include "core/editing/waypoint_editing.h"
#include "core/navigate/nearest.h"
#include "core/store/waypoint_store.h"
#include "mapstore/names/name_records.h"
#include "search/name_prefix.h"

namespace plotvista {
namespace {

SearchHits DescribeWaypoints(const std::vector<int>& slots) {
  SearchHits hits;
  for (const int slot : slots) {
    if (std::optional<SearchHit> hit = DescribeWaypoint(slot)) hits.push_back(std::move(*hit));
  }
  return hits;
}

}  // namespace

std::optional<SearchHit> DescribeWaypoint(int slot) {
  const std::optional<WaypointRecord> waypoint = GetWaypoint(slot);
  if (!waypoint) return std::nullopt;
  SearchHit hit{.name = GetWaypointDisplayName(slot), .position = waypoint->position, .slot = slot};
  const WaypointLongName message = GetWaypointLongName(slot).value_or("");
  if (message.View() != hit.name) hit.description = message.View();
  return hit;
}

SearchHits FindWaypointsByName(std::string_view prefix) {
  SearchHits hits = DescribeWaypoints(GetSortedWaypointList());
  std::erase_if(hits, [prefix](const SearchHit& hit) { return !NameStartsWith(hit.name, prefix); });
  std::ranges::stable_sort(hits, NameSortsBefore, &SearchHit::name);
  return hits;
}

SearchHits FindNearestWaypoints(std::optional<LatLon> origin) {
  return DescribeWaypoints(origin ? SortWaypointsByDistance(*origin) : SortWaypointsByDistanceFromFix());
}

}  // namespace plotvista
