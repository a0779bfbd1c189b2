#include "core/editing/waypoint_editing.h"

#include "base/text.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

/// What leaves room in a record's name for the three digits of a free one.
constexpr std::size_t kLongestBase = WaypointName::kCapacity - 3;

}  // namespace

std::optional<int> CreateWaypointRecord(std::optional<int> slot, const GeodeticPosition& wgs84, std::string_view name,
                                        int icon) {
  name = TrimRight(name);
  const Lock lock = LockGlobalData();
  // Hosts tell waypoints apart by what fits a record.
  WaypointName recordName(TrimRight(name.substr(0, WaypointName::kCapacity)));
  if (!slot && FindWaypointByName(recordName)) recordName = FindFreeWaypointName(name.substr(0, kLongestBase));
  const WaypointRecord waypoint{.name = recordName,
                                .symbol = icon,
                                .position = wgs84.latLon,
                                .altitude = wgs84.height,
                                .timeStamp = ToTimeStamp(GetGpsTime()),
                                .kind = WaypointKind::Marked};
  if (!slot) slot = AddWaypoint(waypoint);
  if (!slot) return std::nullopt;
  PutWaypoint(waypoint, *slot);  // Also after adding, which makes every waypoint a plain one.
  FreeLongNameSlot(*slot);
  if (recordName != name) SetWaypointLongName(*slot, name);
  return slot;
}

std::string GetWaypointDisplayName(int slot) {
  const Lock lock = LockGlobalData();
  const std::optional<WaypointRecord> waypoint = GetWaypoint(slot);
  if (!waypoint) return {};
  const auto longName = waypoint->kind == WaypointKind::Marked ? GetWaypointLongName(slot) : std::nullopt;
  return std::string(TrimRight(longName ? longName->View() : waypoint->name.View()));
}

WaypointName FindFreeWaypointName(std::string_view base) {
  for (int number = 1;; ++number) {
    const WaypointName name(std::string(base) + Format("%03d", number));
    if (!FindWaypointByNamePrefix(name) || number == kUserWaypointCount) return name;
  }
}

bool ReplaceGoTo(int slot) {
  const Lock lock = LockGlobalData();
  if (!GetCurrentFix() || !GetWaypoint(slot)) return false;
  CancelGoTo();
  for (const int temporary : {kTemporaryGoToSlot, kMapPointSlot}) {
    if (temporary != slot) DeleteWaypoint(temporary);
  }
  return GoToWaypoint(slot);
}

bool GoToPlace(std::string_view name, LatLon position, int slot) {
  const Lock lock = LockGlobalData();
  return GetCurrentFix() && CreateWaypointRecord(slot, {position}, name) && ReplaceGoTo(slot);
}

}  // namespace plotvista
