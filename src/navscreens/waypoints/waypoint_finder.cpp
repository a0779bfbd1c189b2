#include "navscreens/waypoints/waypoint_finder.h"

namespace plotvista {

void PickWaypoint(KitWidget& asker, KitText title, WaypointFinder::Purpose purpose, WaypointFinder::Receiver onPick) {
  const auto& open = WaypointFinder::Instance().open;
  if (!open) return;
  open(std::move(title), purpose, [screen = KitRef(asker), onPick = std::move(onPick)](RoutePointRef point) {
    if (screen) onPick(point);
  });
}

}  // namespace plotvista
