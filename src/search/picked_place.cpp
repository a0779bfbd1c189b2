#include "search/picked_place.h"

#include "core/editing/waypoint_editing.h"
#include "core/geodesy/earth_models.h"
#include "core/store/waypoint_store.h"
#include "mapview/relief/elevations.h"

namespace plotvista {
namespace {

/// So that a round trip, or a second route, does not fill the user's list with copies.
std::optional<int> FindWaypointMadeFor(const SearchHit& hit) {
  for (const int slot : GetSortedWaypointList()) {
    const std::optional<WaypointRecord> waypoint = GetWaypoint(slot);
    if (waypoint && waypoint->kind == WaypointKind::Marked && waypoint->position == hit.position &&
        hit.name.starts_with(GetWaypointDisplayName(slot))) {
      return slot;
    }
  }
  return std::nullopt;
}

/// The go-to holds at most one of the two.
int ChooseTemporarySlot() { return IsWaypointUsedByRoute(kMapPointSlot) ? kTemporaryGoToSlot : kMapPointSlot; }

}  // namespace

GeodeticPosition PlaceOnTerrain(LatLon position) {
  const std::optional<int> terrain = SampleReliefElevation(position);
  return {position, terrain ? static_cast<float>(*terrain) + GetGeoidHeight(position) : 0};
}

bool HandOverHit(const SearchHit& hit, WaypointFinder::Purpose purpose, const WaypointFinder::Receiver& receiver) {
  if (hit.slot) {
    receiver({*hit.slot});
    return true;
  }
  const bool lasting = purpose == WaypointFinder::Purpose::RoutePoint;
  std::optional<int> slot = lasting ? FindWaypointMadeFor(hit) : ChooseTemporarySlot();
  if (!lasting || !slot) slot = CreateWaypointRecord(slot, PlaceOnTerrain(hit.position), hit.name);
  if (!slot) return false;
  receiver({*slot, RoutePointKind::Found});
  if (!lasting) DeleteWaypoint(*slot);
  return true;
}

}  // namespace plotvista
