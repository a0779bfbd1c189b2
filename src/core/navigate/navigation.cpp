#include "core/navigate/navigation.h"

#include "core/alarms/alarm_list.h"
#include "core/navigate/track_back.h"
#include "core/store/fix_store.h"
#include "core/store/map_link.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr int kNoRoute = -1;

std::optional<NavigationLeg>& GoToLeg() { return GoToState::Instance().leg; }

void SetNavigationTarget(NavigationMode mode, int route) {
  RemoveAlarm(AlarmType::AlarmArrival);
  WriteSettings(setting::ActiveRoute, route);
  WriteSettings(setting::NavigationMode, mode);
  InvalidateNavigationData();
  NotifyMap({MapChange::Content, MapChange::OverlayGeometry});
}

void MarkGoToWaypoints(const NavigationLeg& leg, bool used) {
  for (const RoutePointRef& point : {leg.from, leg.to}) SetWaypointUse(point.slot, kUsedByGoTo, used);
}

std::optional<NavigationLeg> GetCurrentLeg() {
  if (GoToLeg()) return GoToLeg();
  if (const auto leg = GetTrackBackLeg()) return leg;
  const int route = GetActiveRoute().value_or(kNoRoute);
  const auto leg = GetRouteCurrentPoint(route);
  return leg ? GetRoutePoint(route, *leg) : std::nullopt;
}

}  // namespace

bool GoToWaypoint(int slot) {
  const Lock lock = LockGlobalData();
  CancelGoTo();
  const auto fix = GetCurrentFix();
  const auto target = GetWaypoint(slot);
  if (!fix || !target) return false;

  ResetTrackBack();
  PutWaypoint({.name = "SRCE", .position = fix->position, .altitude = fix->height}, kGoToStartSlot);
  GoToLeg() = {ComputeDistanceBearing(fix->position, target->position), {kGoToStartSlot}, {slot}};
  MarkGoToWaypoints(*GoToLeg(), true);
  SetNavigationTarget(NavigationMode::GoTo, kNoRoute);
  return true;
}

void CancelGoTo() {
  const Lock lock = LockGlobalData();
  if (GoToLeg()) MarkGoToWaypoints(*GoToLeg(), false);
  GoToLeg().reset();
  DeleteWaypoint(kGoToStartSlot);
  const bool hasRoute = ReadSettings(setting::ActiveRoute) != kNoRoute;
  WriteSettings(setting::NavigationMode, hasRoute ? NavigationMode::Route : NavigationMode::None);
  InvalidateNavigationData();
  NotifyMap(MapChange::Content);
  if (MapLink::Exists()) MapLink::Instance().EraseCursorLine();
}

void RestartGoTo() {
  const Lock lock = LockGlobalData();
  if (const auto target = GetTargetWaypoint()) GoToWaypoint(*target);
}

std::optional<NavigationLeg> GetGoToLeg() {
  const Lock lock = LockGlobalData();
  return GoToLeg();
}

void StartRouteNavigation(int route) {
  if (route < 0 || route >= kRouteCount) return;
  const Lock lock = LockGlobalData();
  CancelGoTo();
  ResetTrackBack();
  if (const auto record = GetRoute(route); record && record->travelled) SetRouteCurrentPoint(route, 0);
  SetNavigationTarget(NavigationMode::Route, route);
}

std::optional<int> GetActiveRoute() {
  const Lock lock = LockGlobalData();
  const int route = ReadSettings(setting::ActiveRoute);
  if (route == kNoRoute || ReadSettings(setting::NavigationMode) != NavigationMode::Route) return std::nullopt;
  return route;
}

void ClearNavigationTarget() {
  const Lock lock = LockGlobalData();
  SetNavigationTarget(NavigationMode::None, kNoRoute);
}

std::optional<int> GetTargetWaypoint() {
  const Lock lock = LockGlobalData();
  const auto leg = GetCurrentLeg();
  return leg ? std::optional(leg->to.slot) : std::nullopt;
}

}  // namespace plotvista
