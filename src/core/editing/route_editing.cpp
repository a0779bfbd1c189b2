#include "core/editing/route_editing.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "core/navigate/navigation.h"
#include "core/store/map_link.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

bool RouteHolds(int route, int slot) {
  return std::ranges::count(GetRoutePoints(route), slot, &RoutePointRef::slot) > 0;
}

RoutePoints KeepPointsThatMakeLegs(const RoutePoints& points) {
  RoutePoints kept;
  LatLon last;
  for (const RoutePointRef& point : points) {
    const std::optional<WaypointRecord> waypoint = GetWaypoint(point.slot);
    if (!waypoint || kept.size() == kMaxRoutePoints) continue;
    if (!kept.empty() && ComputeDistanceBearing(last, waypoint->position).length <= kShortestRouteLeg) continue;
    kept.push_back(point);
    last = waypoint->position;
  }
  return kept;
}

/// The leg of `points` that takes the place of the one that was number `index`: the same leg, else one from its start,
/// else one to its end, else any; and of those the nearest in number.
int FindSuccessorLeg(const RoutePoints& points, const NavigationLeg& former, int index) {
  const auto likeness = [&](int leg) {
    const int ends = 2 * (points[leg].slot == former.from.slot) + (points[leg + 1].slot == former.to.slot);
    return std::pair(ends, -std::abs(leg - index));
  };
  int best = 0;
  for (int leg = 1; leg + 1 < std::ssize(points); ++leg) {
    if (likeness(leg) > likeness(best)) best = leg;
  }
  return best;
}

void EmptyRoute(int route) {
  ClearRoute(route);
  if (ReadSettings(setting::ActiveRoute) == route) ClearNavigationTarget();
}

bool StoreRoute(int route, const RoutePoints& wanted, bool reversed) {
  const int index = GetRouteCurrentPoint(route).value_or(0);
  const auto followed = GetActiveRoute() == route ? GetRoutePoint(route, index) : std::nullopt;
  const RoutePoints points = KeepPointsThatMakeLegs(wanted);
  if (!BuildRoute(route, reversed ? RoutePoints(points.rbegin(), points.rend()) : points)) {
    EmptyRoute(route);
    return false;
  }
  if (reversed) ReverseRoute(route);
  if (followed) {
    SetRouteCurrentPoint(route, FindSuccessorLeg(points, *followed, index));
    NotifyMap({MapChange::Content, MapChange::OverlayGeometry});
  }
  return true;
}

void DeleteUnlessNeeded(int slot) {
  if (!IsWaypointOnAnyWay(slot)) DeleteWaypoint(slot);
}

/// Whether it was made for a route, from a search result or from the track. The user's own may bear the same names.
bool WasMadeForRoute(const WaypointRecord& waypoint, RoutePointKind kind) {
  constexpr std::string_view kTrackPattern = "T##P##";
  const auto matches = [](char c, char wanted) { return wanted == '#' ? IsDigit(c) : c == wanted; };
  if (kind != RoutePointKind::User) return waypoint.kind == WaypointKind::Marked;
  return waypoint.kind == WaypointKind::Plain && waypoint.symbol == 0 &&
         std::ranges::equal(waypoint.name.View(), kTrackPattern, matches);
}

}  // namespace

RoutePoints GetRoutePoints(int route) {
  const std::optional<RouteRecord> record = GetRoute(route);
  if (!record) return {};
  RoutePoints points(record->points.begin(), record->points.end());
  if (record->reversed) std::ranges::reverse(points);
  return points;
}

float GetRouteLength(int route) {
  const RouteRecord record = GetRoute(route).value_or(RouteRecord{});
  float length = 0;
  for (const RouteLeg& leg : record.legs) length += leg.length;
  return length;
}

bool IsWaypointOnAnyWay(int slot) {
  const Lock lock = LockGlobalData();
  for (int route = 0; route < kRouteCount; ++route) {
    if (RouteHolds(route, slot)) return true;
  }
  return IsWaypointUsedByRoute(slot);
}

bool ReplaceRoutePoints(int route, const RoutePoints& points) {
  const Lock lock = LockGlobalData();
  return StoreRoute(route, points, false);
}

bool AppendRoutePoint(int route, RoutePointRef point) {
  const Lock lock = LockGlobalData();
  const std::optional<RouteRecord> record = GetRoute(route);
  if (!record || record->points.full()) return false;
  const int currentLeg = *GetRouteCurrentPoint(route);
  RoutePoints points = GetRoutePoints(route);
  points.push_back(point);
  if (!StoreRoute(route, points, record->reversed)) return false;
  SetRouteCurrentPoint(route, currentLeg);
  return true;
}

void RemoveWaypointFromRoutes(int slot) {
  const Lock lock = LockGlobalData();
  for (int route = 0; route < kRouteCount; ++route) {
    RoutePoints points = GetRoutePoints(route);
    if (std::erase_if(points, [slot](RoutePointRef point) { return point.slot == slot; }) > 0) {
      StoreRoute(route, points, GetRoute(route)->reversed);
    }
  }
}

void RebuildRouteLegs(int route) {
  const Lock lock = LockGlobalData();
  if (GetRoute(route)) StoreRoute(route, GetRoutePoints(route), false);
}

void RebuildRoutesUsingWaypoint(int slot) {
  const Lock lock = LockGlobalData();
  if (GetWaypointUse(slot) & kUsedByGoTo) RestartGoTo();
  RebuildWholeRoutesUsingWaypoint(slot);
}

void RebuildWholeRoutesUsingWaypoint(int slot) {
  const Lock lock = LockGlobalData();
  for (int route = 0; route < kRouteCount; ++route) {
    if (!RouteHolds(route, slot)) continue;
    const RoutePoints points = GetRoutePoints(route);
    KeepPointsThatMakeLegs(points) == points ? RebuildRouteLegs(route) : RemeasureRoute(route);
  }
}

void DeleteRoute(int route) {
  const Lock lock = LockGlobalData();
  const RoutePoints points = GetRoutePoints(route);
  EmptyRoute(route);
  for (const RoutePointRef& point : points) {
    const std::optional<WaypointRecord> waypoint = GetWaypoint(point.slot);
    if (waypoint && WasMadeForRoute(*waypoint, point.kind)) DeleteUnlessNeeded(point.slot);
  }
}

}  // namespace plotvista
