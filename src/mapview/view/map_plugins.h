#pragma once

#include <functional>

#include "base/singleton.h"
#include "mapview/overlays/waypoint_overlay.h"
#include "mapview/view/map_objects.h"

namespace plotvista {

struct PickedJobFeature {
  std::string type;
  std::optional<LatLon> position;  ///< Of a point.
};

/// What other parts of the program add to the map. It exists before the maps are opened, and also when they never
/// are. Whatever is left empty is left out. All are called on the main thread, with pixels of the map image.
struct MapPlugins : Singleton<MapPlugins> {
  /// On the vector map, each time that is drawn.
  std::function<void(MapPainter&, const MapWorld&)> drawRasterOverlay;

  /// Above everything else, at each refresh and each move of the cursor: a change of the job needs no request.
  std::function<void(MapPainter&, const MapWorld&, WaypointIcons&)> drawJobFeatures;
  /// Selects the job's feature under the cursor, or none.
  std::function<std::optional<PickedJobFeature>(const MapWorld&, Point)> selectJobFeature;
  /// Enter on the map page while that has found one.
  std::function<void()> showSelectedFeature;

  /// The screens that the pick list opens. The position is that of the cursor, or else of the unit.
  std::function<void(const MapObject&, LatLon)> showObject;
  std::function<void(int slot)> showWaypoint;
};

inline MapPlugins& TheMapPlugins() { return MapPlugins::Instance(); }

}  // namespace plotvista
