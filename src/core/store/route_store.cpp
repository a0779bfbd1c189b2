#include "core/store/route_store.h"

#include <algorithm>
#include <utility>

#include "core/store/fix_store.h"
#include "core/store/waypoint_store.h"
#include "core/store/word_check.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr std::size_t kCheckOffset = 490;

std::array<RouteRecord, kRouteCount>& Routes() { return RouteStore::Instance().routes; }

RouteRecord* FindRoute(int route) { return route >= 0 && route < kRouteCount ? &Routes()[route] : nullptr; }

RouteRecord* FindRouteInUse(int route) {
  RouteRecord* record = FindRoute(route);
  return record && record->inUse ? record : nullptr;
}

/// Turns a leg's index in the direction of travel into its place in the record, and back.
int Orient(const RouteRecord& record, int index) { return record.reversed ? record.LegCount() - 1 - index : index; }

bool HasLeg(const RouteRecord* record, int index) { return record && index >= 0 && index < record->LegCount(); }

bool IsInTable(RoutePointRef point) { return point.slot >= 0 && point.slot < kWaypointSlotCount; }

bool AppendLeg(RouteRecord& record, const RouteLeg& leg, RoutePointRef from, RoutePointRef to) {
  const bool isLeg = from != to && IsInTable(from) && IsInTable(to) && leg.length > kShortestRouteLeg;
  if (!isLeg || record.inUse || record.legs.full()) return false;
  record.points.resize(record.legs.size());
  record.points.push_back(from);
  record.points.push_back(to);
  return record.legs.push_back(leg);
}

void MarkWaypoints(int route, bool used) {
  for (const RoutePointRef& point : Routes()[route].points) {
    if (point.kind == RoutePointKind::User) SetWaypointUse(point.slot, UsedByRoute(route), used);
  }
}

Bytes EncodeRoute(RouteRecord record) {
  const int legCount = record.LegCount();
  const int currentLeg = record.travelled ? Orient(record, 0) : record.currentLeg;
  record.points.resize(kMaxRoutePoints);
  record.legs.resize(kMaxRouteLegs);

  Bytes stored;
  ByteWriter out(stored, ByteOrder::Little);
  for (const RoutePointRef& point : record.points) {
    out.U16(static_cast<std::uint16_t>(point.kind));
    out.I16(static_cast<std::int16_t>(point.slot));
  }
  for (const RouteLeg& leg : record.legs) {
    for (const float value : {leg.length, leg.initialCourse, leg.reverseCourse}) out.F32(value);
  }
  out.I16(static_cast<std::int16_t>(legCount));
  out.I16(static_cast<std::int16_t>(currentLeg));
  out.U8(record.reversed);
  out.U8(record.inUse);
  AppendWordCheck(stored, RouteStore::kStoredRouteSize);
  return stored;
}

/// Empty when it is damaged.
RouteRecord DecodeRoute(ByteSpan stored) {
  if (!HasValidWordCheck(stored, kCheckOffset)) return {};
  RouteRecord record;
  ByteReader in(stored, ByteOrder::Little);
  while (!record.points.full()) {
    const RoutePointKind kind{in.U16()};
    record.points.push_back({.slot = in.I16(), .kind = kind});
  }
  while (!record.legs.full()) record.legs.push_back({in.F32(), in.F32(), in.F32()});
  const int legCount = in.I16();
  record.currentLeg = in.I16();
  record.reversed = in.U8() != 0;
  record.inUse = in.U8() != 0;

  if (legCount > kMaxRouteLegs || record.currentLeg < 0 || record.currentLeg >= legCount) return {};
  record.legs.resize(legCount);
  record.points.resize(legCount + 1);
  return std::ranges::all_of(record.points, IsInTable) ? record : RouteRecord{};
}

}  // namespace

std::optional<RouteRecord> GetRoute(int route) {
  const Lock lock = LockGlobalData();
  const RouteRecord* record = FindRouteInUse(route);
  return record ? std::optional(*record) : std::nullopt;
}

std::optional<int> FindFreeRoute() {
  const Lock lock = LockGlobalData();
  for (int route = 0; route < kRouteCount; ++route) {
    if (!Routes()[route].inUse) return route;
  }
  return std::nullopt;
}

int CountRoutesInUse() {
  const Lock lock = LockGlobalData();
  return static_cast<int>(std::ranges::count_if(Routes(), &RouteRecord::inUse));
}

bool AppendRouteLeg(int route, const RouteLeg& leg, RoutePointRef from, RoutePointRef to) {
  const Lock lock = LockGlobalData();
  RouteRecord* record = FindRoute(route);
  return record && AppendLeg(*record, leg, from, to);
}

bool CommitRoute(int route) {
  const Lock lock = LockGlobalData();
  RouteRecord* record = FindRoute(route);
  if (!record || record->legs.empty()) return false;
  record->inUse = true;
  MarkWaypoints(route, true);
  return true;
}

bool BuildRoute(int route, std::span<const RoutePointRef> points) {
  const Lock lock = LockGlobalData();
  if (!FindRoute(route) || points.size() < 2) return false;
  RouteRecord built;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const auto from = GetWaypoint(points[i - 1].slot);
    const auto to = GetWaypoint(points[i].slot);
    if (!from || !to) return false;
    if (!AppendLeg(built, ComputeDistanceBearing(from->position, to->position), points[i - 1], points[i])) return false;
  }
  ClearRoute(route);
  Routes()[route] = built;
  return CommitRoute(route);
}

void RemeasureRoute(int route) {
  const Lock lock = LockGlobalData();
  RouteRecord* record = FindRouteInUse(route);
  if (!record) return;
  for (int i = 0; i < record->LegCount(); ++i) {
    const auto from = GetWaypoint(record->points[i].slot);
    const auto to = GetWaypoint(record->points[i + 1].slot);
    if (!from || !to) continue;
    const RouteLeg leg = ComputeDistanceBearing(from->position, to->position);
    // Two points at one place have no course between them.
    if (leg.length > kShortestRouteLeg) {
      record->legs[i] = leg;
    } else {
      record->legs[i].length = leg.length;
    }
  }
  InvalidateNavigationData();
}

void ClearRoute(int route) {
  const Lock lock = LockGlobalData();
  RouteRecord* record = FindRoute(route);
  if (!record) return;
  if (record->inUse) {
    MarkWaypoints(route, false);
    InvalidateNavigationData();
  }
  *record = {};
}

void EmptyAllRoutes() {
  const Lock lock = LockGlobalData();
  for (int route = 0; route < kRouteCount; ++route) ClearRoute(route);
}

bool ReverseRoute(int route) {
  const Lock lock = LockGlobalData();
  RouteRecord* record = FindRouteInUse(route);
  if (!record) return false;
  record->reversed = !record->reversed;
  return SetRouteCurrentPoint(route, 0);
}

std::optional<NavigationLeg> GetRoutePoint(int route, int index) {
  const Lock lock = LockGlobalData();
  const RouteRecord* record = FindRouteInUse(route);
  if (!HasLeg(record, index)) return std::nullopt;
  const int place = Orient(*record, index);
  NavigationLeg result{record->legs[place], record->points[place], record->points[place + 1]};
  if (record->reversed) {
    std::swap(result.from, result.to);
    std::swap(result.leg.initialCourse, result.leg.reverseCourse);
  }
  return result;
}

std::optional<int> GetRouteCurrentPoint(int route) {
  const Lock lock = LockGlobalData();
  const RouteRecord* record = FindRouteInUse(route);
  return record ? std::optional(Orient(*record, record->currentLeg)) : std::nullopt;
}

bool SetRouteCurrentPoint(int route, int index) {
  const Lock lock = LockGlobalData();
  if (!AdvanceRouteCurrentPoint(route, index)) return false;
  InvalidateNavigationData();
  return true;
}

bool AdvanceRouteCurrentPoint(int route, int index) {
  const Lock lock = LockGlobalData();
  RouteRecord* record = FindRouteInUse(route);
  if (!HasLeg(record, index)) return false;
  record->currentLeg = Orient(*record, index);
  record->travelled = false;
  return true;
}

void NoteRouteTravelled(int route) {
  const Lock lock = LockGlobalData();
  if (RouteRecord* record = FindRouteInUse(route)) record->travelled = true;
}

void CheckRouteTable(ByteSpan stored) {
  const Lock lock = LockGlobalData();
  EmptyAllRoutes();
  ByteReader in(stored, ByteOrder::Little);
  for (int route = 0; route < kRouteCount; ++route) {
    Routes()[route] = DecodeRoute(in.Take(RouteStore::kStoredRouteSize));
    if (Routes()[route].inUse) MarkWaypoints(route, true);
  }
}

Bytes EncodeRouteTable() {
  const Lock lock = LockGlobalData();
  Bytes stored;
  ByteWriter out(stored, ByteOrder::Little);
  for (const RouteRecord& record : Routes()) out.Append(EncodeRoute(record));
  return stored;
}

}  // namespace plotvista
