#include "mapview/screens/map_go_to.h"

#include "core/navigate/navigation.h"
#include "core/store/waypoint_store.h"
#include "mapview/view/map_view.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

int PutTarget(int slot, std::string_view name, LatLon position) {
  WaypointRecord target;
  target.name = TrimWaypointName(name);
  target.position = position;
  target.kind = WaypointKind::Marked;
  PutWaypoint(target, slot);
  if (name.size() > WaypointName::kCapacity) SetWaypointLongName(slot, name);
  return slot;
}

int MakeTarget(const CursorInfo& info, LatLon cursor) {
  if (info.names.empty()) return PutTarget(kMapPointSlot, Text(TextId::MapPos), cursor);
  if (info.pointObject) return PutTarget(kTemporaryGoToSlot, info.names.front(), *info.pointObject);
  if (!info.waypoints.empty()) return info.waypoints.back();
  return PutTarget(kMapPointSlot, info.names.front(), cursor);
}

}  // namespace

void GoToMapPosition() {
  CancelGoTo();
  DeleteWaypoint(kTemporaryGoToSlot);
  DeleteWaypoint(kMapPointSlot);
  GoToWaypoint(MakeTarget(TheMapView().Info(), TheMapView().ActivePosition()));
}

}  // namespace plotvista
