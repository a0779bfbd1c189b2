#pragma once

#include <optional>
#include <string_view>

#include "core/store/waypoint_record.h"

namespace plotvista {

/// A waypoint while the user makes or edits it.
struct PendingWaypoint {
  enum class Source { NoFix, TwoDFix, Reliable };

  /// On the ground below the current fix, however old; or at `place`, at the height of that ground.
  static PendingWaypoint FromFix(std::optional<LatLon> place = {});
  /// At the origin of the primary display's coordinate system.
  static PendingWaypoint AtDefaultPosition();
  /// Nothing for a free slot.
  static std::optional<PendingWaypoint> FromSlot(int slot);

  /// Names it `base` and the first number that is free. False, after telling the user, when there is no room for it.
  bool PrepareNewSlot(std::string_view base);

  /// Writes it to its slot or a free one, brings routes and go-to into line, and saves the stores. Another waypoint of
  /// the same name is overwritten instead, if the user agrees. Gives the slot written; nothing when none was. Modal.
  std::optional<int> Store() const;

  bool operator==(const PendingWaypoint&) const = default;

  WaypointName name;
  int icon = 0;
  GeodeticPosition position;  ///< On WGS84, as it is stored
  WaypointLongName message;
  Source source = Source::Reliable;
  std::optional<int> slot;  ///< Of the waypoint being edited
  WaypointName storedName;  ///< Under which that waypoint was opened
};

}  // namespace plotvista
