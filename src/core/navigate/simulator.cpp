#include "core/navigate/simulator.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/measures.h"
#include "core/geodesy/ellipsoid.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"
#include "platform/time/device_clock.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr float kAutomaticSpeed = 25 * kMetresPerMile / kSecondsPerHour;
constexpr auto kAutomaticHeading = static_cast<float>(ToRadians(135));
constexpr double kLongestStep = 10;   // Seconds
constexpr float kSteadyWithin = 500;  // Metres from the target
constexpr int kStepsPerWobble = 21;
constexpr float kSimulatedDop = 2;

/// A statute mile in radians, at a nautical mile to the minute of arc.
constexpr double kMile = ToRadians(kMetresPerMile / kMetresPerNauticalMile / 60);

struct Corner {
  const char* name;
  double north;  ///< Radians from the start
  double east;
};
constexpr Corner kCorners[] = {{"SIM001", 0, 0}, {"SIM002", 3 * kMile, 0}, {"SIM003", 0, -2 * kMile}};

SimulatorState& State() { return SimulatorState::Instance(); }

/// `north` and `east` are arcs in radians.
LatLon Move(LatLon from, double north, double east) {
  const double latitude = from.latitude + north;
  return {std::abs(latitude) > kHalfPi ? std::copysign(kPi, latitude) - latitude : latitude,
          WrapToPi(from.longitude + east / std::cos(latitude))};
}

std::vector<RoutePointRef> FindCorners() {
  std::vector<RoutePointRef> corners;
  for (const Corner& corner : kCorners) {
    if (const auto slot = FindWaypointByNamePrefix(corner.name)) corners.push_back({*slot});
  }
  return corners;
}

std::vector<RoutePointRef> RoundTrip(std::vector<RoutePointRef> corners) {
  corners.push_back(corners.front());
  return corners;
}

bool BuildSimulatorRoute(const FixRecord& start) {
  std::vector<RoutePointRef> corners;
  for (const Corner& corner : kCorners) {
    const auto slot = AddWaypoint({.name = corner.name,
                                   .position = Move(start.position, corner.north, corner.east),
                                   .altitude = start.height,
                                   .timeStamp = ToTimeStamp(GetGpsTime())});
    if (slot) corners.push_back({*slot});
  }
  if (corners.size() == std::size(kCorners) && BuildRoute(kSimulatorRoute, RoundTrip(corners))) return true;
  for (const RoutePointRef& corner : corners) DeleteWaypoint(corner.slot);
  return false;
}

/// A route of the user's in that place is followed as it is. Waypoints that bear the names are not touched, and then
/// there is no route.
bool StartSimulatorRoute(const FixRecord& start) {
  if (!GetRoute(kSimulatorRoute)) {
    if (!FindCorners().empty()) return true;
    State().wobble = 0;
    State().stepsWithWobble = 0;
    if (!BuildSimulatorRoute(start)) return false;
  }
  StartRouteNavigation(kSimulatorRoute);
  return SetRouteCurrentPoint(kSimulatorRoute, 0);
}

void RestartFinishedRoute() {
  const auto navigation = GetNavigationData();
  if (navigation && navigation->route == kSimulatorRoute && navigation->arrived) {
    SetRouteCurrentPoint(kSimulatorRoute, 0);
  }
}

std::optional<WaypointRecord> FindTarget() {
  const auto slot = GetGoToLeg() || GetActiveRoute() ? GetTargetWaypoint() : std::nullopt;
  return slot ? GetWaypoint(*slot) : std::nullopt;
}

/// The side alternates with the refresh count; the swing is wider when it is towards the target.
float NextWobble() {
  if (++State().stepsWithWobble >= kStepsPerWobble) {
    const bool left = ReadTickCounter() / kTicksPerRefresh % 2 == 0;
    const bool targetIsLeft = GetNavigationData().value_or(NavigationData{}).turnLeft;
    State().wobble = static_cast<float>(ToRadians(left == targetIsLeft ? 3 : 1.5) * (left ? -1 : 1));
    State().stepsWithWobble = 0;
  }
  return State().wobble;
}

float ChooseHeading(LatLon position) {
  const SimulatorOptions& options = State().options;
  const auto target = options.mode == SimulatorMode::User ? std::nullopt : FindTarget();
  if (!target) return ToBearing(options.heading);
  const RouteLeg leg = ComputeDistanceBearing(position, target->position);
  if (leg.length <= kSteadyWithin && GetVelocityRecord()) return leg.initialCourse;
  return ToBearing(leg.initialCourse + NextWobble());
}

VelocityRecord VelocityAlong(float heading, float speed) {
  return {.north = speed * std::cos(double{heading}),
          .east = speed * std::sin(double{heading}),
          .speed = speed,
          .course = heading};
}

FixRecord NextFix(const FixRecord& last, const VelocityRecord& velocity, WeekTime now) {
  const double arcPerSpeed = std::clamp(now - last.time, 0.0, kLongestStep) / kMeanEarthRadius;
  const LatLon position = Move(last.position, velocity.north * arcPerSpeed, velocity.east * arcPerSpeed);
  return {.position = position,
          .height = last.height,
          .ecef = GeodeticToEcef({position, last.height}),
          .time = now,
          .pdop = kSimulatedDop,
          .hdop = kSimulatedDop,
          .vdop = kSimulatedDop,
          .satellitesUsed = 4,
          .satellites = {1, 2, 3, 4},
          .mode = FixMode::ThreeD};
}

}  // namespace

bool StartSimulator(const SimulatorOptions& options) {
  State().options = options;
  if (options.mode != SimulatorMode::User) {
    State().options.speed = kAutomaticSpeed;
    State().options.heading = kAutomaticHeading;
  }
  if (HasStatus(Status::SimulatorRunning)) return true;

  const Lock lock = LockGlobalData();
  const auto start = GetCurrentFix();
  if (!start) return false;
  SetStatus(Status::SimulatorRunning);
  StartSimulatedTrip();
  CancelGoTo();
  RemoveSimulatorRoute();
  ClearNavigationTarget();
  InvalidateVelocity();
  return options.withoutRoute || StartSimulatorRoute(*start);
}

void StopSimulator() {
  if (!HasStatus(Status::SimulatorRunning)) return;
  const Lock lock = LockGlobalData();
  CancelGoTo();  // Its line begins where the unit never was.
  if (const auto route = GetActiveRoute()) SetRouteCurrentPoint(*route, 0);  // Nor has it gone along this.
  InvalidateNavigationData();
  InvalidateVelocity();
  EndSimulatedTrip();
  ClearStatus({Status::SimulatorRunning, Status::GpsTimeKnown, Status::PositionAvailable});
  RemoveSimulatorRoute();
}

void RunSimulatorStep() {
  const Lock lock = LockGlobalData();
  const auto last = GetCurrentFix();
  if (!last) return;
  RestartFinishedRoute();
  const VelocityRecord velocity = VelocityAlong(ChooseHeading(last->position), State().options.speed);
  ProcessSolutionFix(NextFix(*last, velocity, GetGpsTimeDouble()), velocity);
  SetStatus({Status::GpsTimeKnown, Status::PositionAvailable});
  UpdateNavigationForFix();
}

bool HasSimulatorRoute() {
  const Lock lock = LockGlobalData();
  const std::vector<RoutePointRef> corners = FindCorners();
  const auto route = GetRoute(kSimulatorRoute);
  return route && corners.size() == std::size(kCorners) && std::ranges::equal(route->points, RoundTrip(corners));
}

void RemoveSimulatorRoute() {
  const Lock lock = LockGlobalData();
  if (HasSimulatorRoute()) {
    ClearRoute(kSimulatorRoute);
    ClearNavigationTarget();
  }
  for (const RoutePointRef& corner : FindCorners()) {
    if (GetWaypoint(corner.slot)->kind != WaypointKind::Marked) DeleteWaypoint(corner.slot);
  }
}

}  // namespace plotvista
