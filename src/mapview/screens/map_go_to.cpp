#include "mapview/screens/map_go_to.h"

#include "core/editing/waypoint_editing.h"
#include "mapview/view/map_view.h"
#include "texts/texts.h"

namespace plotvista {

void GoToMapPosition() {
  const CursorInfo& info = TheMapView().Info();
  const LatLon cursor = TheMapView().GetActiveViewPosition();
  if (info.names.empty()) {
    GoToPlace(Text(TextId::MapPos), cursor, kMapPointSlot);
  } else if (info.pointObject) {
    GoToPlace(info.names.front(), *info.pointObject);
  } else if (!info.waypoints.empty()) {
    ReplaceGoTo(info.waypoints.back());
  } else {
    GoToPlace(info.names.front(), cursor, kMapPointSlot);
  }
}

}  // namespace plotvista
