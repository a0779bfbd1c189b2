#pragma once

#include <functional>

#include "base/singleton.h"
#include "core/store/route_store.h"
#include "kit/kit_text.h"
#include "kit/widget.h"

namespace plotvista {

/// How the waypoint and route screens have the user pick a waypoint. The search, which lies above them, sets `open`.
struct WaypointFinder : Singleton<WaypointFinder> {
  enum class Purpose { RoutePoint, ProjectionStart };
  /// The slot holds a waypoint. One that was made for the occasion from a search result has a kind other than 0, and
  /// is deleted with the route that it joins.
  using Receiver = std::function<void(RoutePointRef)>;

  /// Opens the finder's screens. On a choice they close and then call the receiver; when cancelled they call nothing.
  std::function<void(KitText title, Purpose, Receiver)> open;
};

/// `onPick` is not called once `asker` has closed.
void PickWaypoint(KitWidget& asker, KitText title, WaypointFinder::Purpose purpose, WaypointFinder::Receiver onPick);

}  // namespace plotvista
