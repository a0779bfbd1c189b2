#pragma once

#include "navscreens/waypoints/waypoint_editor.h"

namespace plotvista {

/// Makes a new waypoint, which "Route" also appends to a route. After "Save", the window below gets `WaypointStored`.
class WaypointScreen : public WaypointEditor {
 public:
  /// Takes the waypoint as it is: no name is made for it, and nothing is asked.
  WaypointScreen(KitText title, const PendingWaypoint& waypoint);

  /// Marks `place`, or else the current fix, under the next free name. Nothing opens when the waypoints are full or the
  /// user declines to go on with a poor fix. Modal until then.
  static void Open(std::optional<LatLon> place = {});
  /// For a place that comes with a name, such as a search result.
  static void AtPoint(KitText title, std::string_view message, std::string_view name, int icon,
                      const GeodeticPosition& wgs84);
};

/// Edits a stored waypoint, which "View" shows on the map. After "Save", the window below gets `WaypointStored`.
class WaypointSaveScreen : public WaypointEditor {
 public:
  enum class Buttons { SaveAndView, SaveOnly };

  WaypointSaveScreen(const PendingWaypoint& waypoint, Buttons buttons);

  /// Nothing opens for a free slot.
  static void Open(int slot, Buttons buttons = Buttons::SaveAndView);

  bool OnKey(Key key) override { return key == Key::Menu || WaypointEditor::OnKey(key); }
};

}  // namespace plotvista
