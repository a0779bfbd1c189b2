#include "mapview/screens/map_go_to.h"

#include "core/editing/waypoint_editing.h"
#include "mapview/view/map_view.h"
#include "shell/screens/message_boxes.h"

namespace plotvista {
namespace {

bool StartGoTo() {
  const CursorInfo& info = TheMapView().Info();
  const LatLon cursor = TheMapView().GetActiveViewPosition();
  if (info.names.empty()) return GoToPlace(Text(TextId::MapPos), cursor, kMapPointSlot);
  if (info.pointObject) return GoToPlace(info.names.front(), *info.pointObject);
  if (!info.waypoints.empty()) return ReplaceGoTo(info.waypoints.front());
  return GoToPlace(info.names.front(), cursor, kMapPointSlot);
}

}  // namespace

void GoToMapPosition() {
  if (!StartGoTo()) ShowError(TextId::PositionFixNotComputed);
}

}  // namespace plotvista
