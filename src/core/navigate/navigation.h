#pragma once

#include <optional>

#include "base/singleton.h"
#include "core/store/route_store.h"

// What is navigated to: a single waypoint (the go-to), a route, or the way back along the track. Starting one ends the
// others, and every change leaves the navigation data invalid until the next fix. Any thread may call these.

namespace plotvista {

/// From the current fix. False without one, or for a free slot; a go-to that was running has ended either way.
bool GoToWaypoint(int slot);
void CancelGoTo();
/// Goes to the current target again, from where the unit is now.
void RestartGoTo();
/// Nothing unless a go-to is running.
std::optional<NavigationLeg> GetGoToLeg();

/// Follows the route from its current leg, or from the first once it has been travelled to its end.
void StartRouteNavigation(int route);
std::optional<int> GetActiveRoute();
/// Stops following a route. A go-to is not touched.
void ClearNavigationTarget();

/// The slot of the waypoint being steered to.
std::optional<int> GetTargetWaypoint();

/// After each solution: moves on past the legs that the fix has passed, raises the arrival and cross-track alarms, and
/// stores the navigation data.
void UpdateNavigationForFix();

/// A go-to does not outlive the run.
struct GoToState : Singleton<GoToState> {
  std::optional<NavigationLeg> leg;
};

}  // namespace plotvista
