#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "base/bounded_vector.h"
#include "base/bytes.h"
#include "base/singleton.h"
#include "core/geodesy/great_circle.h"

// The routes. One is built leg by leg and then committed, which puts it in use and protects its waypoints from
// deletion. Each function takes the global data lock and refuses a route number out of range.

namespace plotvista {

inline constexpr int kRouteCount = 20;
inline constexpr int kMaxRouteLegs = 30;
inline constexpr int kMaxRoutePoints = kMaxRouteLegs + 1;
/// Metres; a leg must be longer.
inline constexpr float kShortestRouteLeg = 0.5F;

enum class RoutePointKind : std::uint16_t {
  User = 0,
  Found = 1,  ///< The waypoint was made from a search result. It goes with the route, which does not protect it.
};

struct RoutePointRef {
  int slot = 0;
  RoutePointKind kind = RoutePointKind::User;

  bool operator==(const RoutePointRef&) const = default;
};

/// A leg in the direction of travel, with its ends.
struct NavigationLeg {
  RouteLeg leg;
  RoutePointRef from;
  RoutePointRef to;
};

/// In the order in which the route was built, whichever way it is travelled.
struct RouteRecord {
  BoundedVector<RoutePointRef, kMaxRoutePoints> points;  ///< None, or one more than there are legs
  BoundedVector<RouteLeg, kMaxRouteLegs> legs;
  int currentLeg = 0;
  bool reversed = false;
  bool inUse = false;
  bool travelled = false;  ///< To its end, so that it starts again when it is activated or loaded

  int LegCount() const { return static_cast<int>(legs.size()); }
  bool operator==(const RouteRecord&) const = default;
};

/// Nothing unless the route is in use.
std::optional<RouteRecord> GetRoute(int route);
/// The first route that is not in use.
std::optional<int> FindFreeRoute();
int CountRoutesInUse();

/// Refuses a route in use or full, a leg from a point to itself, and one that is too short.
bool AppendRouteLeg(int route, const RouteLeg& leg, RoutePointRef from, RoutePointRef to);
/// Refuses a route without legs.
bool CommitRoute(int route);
/// Replaces a route by a committed one through `points`. When a leg is refused, the route stays as it was.
bool BuildRoute(int route, std::span<const RoutePointRef> points);
/// Takes over where its waypoints lie now, also two at one place, between which no leg could be appended.
void RemeasureRoute(int route);
/// Empties a route, committed or not.
void ClearRoute(int route);
void EmptyAllRoutes();
/// The route then starts again at its new first leg.
bool ReverseRoute(int route);

// Here `index` counts legs in the direction of travel, and the route must be in use.

std::optional<NavigationLeg> GetRoutePoint(int route, int index);
std::optional<int> GetRouteCurrentPoint(int route);
bool SetRouteCurrentPoint(int route, int index);
/// As `SetRouteCurrentPoint`, but the navigation data stay valid.
bool AdvanceRouteCurrentPoint(int route, int index);
/// At the end of the last leg.
void NoteRouteTravelled(int route);

/// Takes over the stored routes that are whole and marks their waypoints as used; the others start empty.
void CheckRouteTable(ByteSpan stored);
Bytes EncodeRouteTable();

/// The state behind the functions above.
struct RouteStore : Singleton<RouteStore> {
  static constexpr std::size_t kStoredRouteSize = 492;
  static constexpr std::size_t kStoredSize = kRouteCount * kStoredRouteSize;

  std::array<RouteRecord, kRouteCount> routes;
};

}  // namespace plotvista
