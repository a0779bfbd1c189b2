#include "mapview/screens/map_pick_list.h"

#include "core/store/waypoint_store.h"
#include "mapview/view/map_plugins.h"
#include "mapview/view/map_view.h"

namespace plotvista {
namespace {

constexpr Rect kArea{0, 40, 239, 239};

/// Where the map has found what it lists: under the cursor, or ahead of the unit.
LatLon InspectedPlace() {
  const MapView& view = TheMapView();
  return view.CursorActive() ? view.GetActiveViewPosition() : view.Unit().PointOfAttention();
}

}  // namespace

MapPickList::MapPickList() : ListPopup(kArea, TextId::SelectItem) {
  KitVerticalList& list = AddList();
  const LatLon place = InspectedPlace();  // While the list is open, the unit goes on.
  for (const MapObject& object : TheMapView().Info().objects) {
    list.AddToEnd(object.name, [this, object, place] {
      // Only its search group knows more of an object than its name.
      if (TheMapView().World().Set().layers[object.layer].searchGroup < 0) return;
      Destroy();
      if (TheMapPlugins().showObject) TheMapPlugins().showObject(object, place);
    });
  }
  for (const int slot : TheMapView().Info().waypoints) {
    const std::optional<WaypointName> name = GetWaypointName(slot);
    if (!name) continue;
    list.AddToEnd(name->View(), [this, slot] {
      Destroy();
      if (TheMapPlugins().showWaypoint && GetWaypoint(slot)) TheMapPlugins().showWaypoint(slot);
    });
  }
}

}  // namespace plotvista
