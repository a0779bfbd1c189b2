#pragma once

#include <optional>
#include <string_view>

#include "navscreens/mapviews/map_screen.h"

namespace plotvista {

class BearingDistancePanel;

/// The map around one place or one route. The user can look about, mark waypoints and pick the map's objects.
class MapObjectView : public MapScreen {
 public:
  /// For an object of the map, `layer` is its own, and sets the zoom. Without a map these open nothing.
  static void Open(std::string_view name, LatLon position, std::optional<std::size_t> layer = {});
  /// All of it, with north up. What is being navigated to does not change.
  static void ForRoute(int route);

  MapObjectView(std::string_view name, LatLon centre, int zoomLevel);

  bool OnKey(Key key) override;

 private:
  BearingDistancePanel& panel_;
};

}  // namespace plotvista
