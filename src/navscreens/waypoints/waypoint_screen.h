#pragma once

#include "navscreens/waypoints/waypoint_edit_panel.h"
#include "shell/screens/unsaved_changes.h"

namespace plotvista {

/// Makes a new waypoint, which "Route" also appends to a route.
class WaypointScreen : public WaypointEditPanel {
 public:
  /// Takes the waypoint as it is: no name is made for it, and nothing is asked.
  WaypointScreen(KitText title, const PendingWaypoint& waypoint);

  /// Marks `place`, or else the current fix, under the next free name. Nothing opens when the waypoints are full or the
  /// user declines to go on with a poor fix. Modal until then.
  static void Open(std::optional<LatLon> place = {});
  /// For a place that comes with a name, such as a search result.
  static void AtPoint(KitText title, std::string_view message, std::string_view name, int icon,
                      const GeodeticPosition& wgs84);

 private:
  void OnSecondButton() override;
};

/// Edits a stored waypoint, which "View" shows on the map.
class WaypointSaveScreen : public WaypointEditPanel, public UnsavedChanges {
 public:
  explicit WaypointSaveScreen(const PendingWaypoint& waypoint);

  /// Nothing opens for a free slot.
  static void Open(int slot);

  bool OnKey(Key key) override;
  bool ConfirmLeaving() override;

 private:
  void OnSecondButton() override;
};

}  // namespace plotvista
