#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/measures.h"
#include "core/alarms/alarm_list.h"
#include "core/alarms/alarms.h"
#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr float k500Feet = 500 * kMetresPerFoot;
constexpr float k200Feet = 200 * kMetresPerFoot;
constexpr float kTenNauticalMiles = 10 * kMetresPerNauticalMile;
constexpr float kSlowestForEstimates = 0.2 * kKnot;
constexpr float kNearestForEstimates = 20;  // Metres
constexpr float kAtRoutesEnd = 10;          // Metres, as the nearest arrival alarm

/// The chain of legs being followed, whichever kind it is, and the place in it.
class Course {
 public:
  static std::optional<Course> Find() {
    if (GetGoToLeg()) return Course(TargetKind::GoTo, 0);
    if (const auto leg = GetTrackBackPoint()) return Course(TargetKind::TrackBack, *leg);
    const int route = GetActiveRoute().value_or(-1);
    if (const auto leg = GetRouteCurrentPoint(route)) return Course(TargetKind::Route, *leg, route);
    return std::nullopt;
  }

  std::optional<NavigationLeg> CurrentLeg() const {
    if (kind_ == TargetKind::GoTo) return GetGoToLeg();
    return kind_ == TargetKind::TrackBack ? GetTrackBackLeg() : GetRoutePoint(route_, index_);
  }

  /// Nothing on the last leg.
  std::optional<RouteLeg> NextLeg() const {
    if (kind_ == TargetKind::TrackBack) return ComputeTrackBackLeg(index_ + 1);
    const auto next = GetRoutePoint(route_, index_ + 1);
    return next ? std::optional(next->leg) : std::nullopt;
  }

  /// Whether the current leg ends at a place to arrive at. Of a track only the end is one; the others are its bends.
  bool LeadsToPlace() const { return kind_ != TargetKind::TrackBack || !NextLeg(); }

  void Advance() {
    ++index_;
    if (kind_ == TargetKind::TrackBack) {
      SetTrackBackPoint(index_);
    } else {
      AdvanceRouteCurrentPoint(route_, index_);
    }
  }

  void NoteEnd() const { NoteRouteTravelled(route_); }

  void Describe(NavigationData& data) const {
    data.targetKind = kind_;
    data.route = route_;
    data.leg = index_;
  }

 private:
  Course(TargetKind kind, int index, int route = -1) : kind_(kind), index_(index), route_(route) {}

  TargetKind kind_;
  int index_;
  int route_;
};

/// A position seen from one leg.
struct Approach {
  RouteLeg leg;
  WaypointRecord from;
  WaypointRecord target;
  RouteLeg toTarget;
  bool passed = false;

  /// At the target, from the leg to the position; positive when that lies to the left of the leg.
  double OffAngle() const { return toTarget.reverseCourse - leg.reverseCourse; }
};

bool IsUnderWay(const RouteLeg& leg, const VelocityRecord& velocity) {
  return velocity.speed >= kSlowestForEstimates && velocity.course &&
         std::abs(WrapToPi(*velocity.course - leg.initialCourse)) < kHalfPi / 2;
}

/// A leg ends at the line square to it; on the inside of a turn it ends sooner, at the bisector of the two legs. Where
/// the turn is sharp, a bend of the road or the noise of the fixes reaches the bisector long before the turn, so there
/// the unit must be on its way along the next leg as well. Where the route doubles back along the same road the
/// bisector lies along the leg itself, and ends nothing; there the unit may turn just short of the line.
bool HasPassed(const Approach& approach, const std::optional<RouteLeg>& next, const VelocityRecord& velocity) {
  constexpr double kSharpTurn = ToRadians(15);  // From the leg to the bisector
  constexpr double kSameRoad = ToRadians(3);
  constexpr float kAtTarget = 20;  // Metres
  const double off = WrapToPi(approach.OffAngle());
  if (std::abs(off) > kHalfPi) return true;
  if (!next) return false;

  const double bisector = WrapToPi(next->initialCourse - approach.leg.reverseCourse) / 2;
  const bool isInside = bisector > 0 ? off >= bisector : off <= bisector;
  if (std::abs(bisector) >= kSharpTurn) return isInside;
  const bool hasCutTurn = isInside && std::abs(bisector) >= kSameRoad;
  return (hasCutTurn || approach.toTarget.length < kAtTarget) && IsUnderWay(*next, velocity);
}

/// A visit ends well outside the alarm's distance, so that a unit at its very edge sounds the alarm once.
void CheckArrival(int target, float distance) {
  const float limit = ReadSettings(setting::ArrivalDistance);
  if (ReadSettings(setting::ArrivalPreset) != 0 && distance < limit) {
    UpdateArrivalAlarm(target);
  } else if (distance > 2 * limit) {
    NoteDeparture(target);
  }
}

/// Moves on to the first leg that the unit has not passed, or to the last. Nothing when a waypoint has gone.
std::optional<Approach> FollowLegs(Course& course, LatLon position, const VelocityRecord& velocity) {
  for (;; course.Advance()) {
    const auto leg = course.CurrentLeg();
    if (!leg) return std::nullopt;
    const auto from = GetWaypoint(leg->from.slot);
    const auto target = GetWaypoint(leg->to.slot);
    if (!target) return std::nullopt;

    Approach approach{leg->leg, from.value_or(*target), *target, ComputeDistanceBearing(position, target->position)};
    if (course.LeadsToPlace()) CheckArrival(leg->to.slot, approach.toTarget.length);
    const auto next = course.NextLeg();
    approach.passed = HasPassed(approach, next, velocity);
    if (!next && (approach.passed || approach.toTarget.length < kAtRoutesEnd)) course.NoteEnd();
    if (!approach.passed || !next) return approach;
  }
}

void DescribeApproach(NavigationData& data, const Approach& approach) {
  data.from = approach.from.position;
  data.target = approach.target.position;
  data.targetName = approach.target.name;
  data.targetSymbol = approach.target.symbol;
  data.desiredTrack = approach.leg.initialCourse;
  data.distance = approach.toTarget.length;
  data.bearing = approach.toTarget.initialCourse;

  const double offSine = std::sin(approach.OffAngle());
  const double crossAngle = std::asin(std::sin(data.distance / kMeanEarthRadius) * offSine);
  data.crossTrack = static_cast<float>(kMeanEarthRadius * std::abs(crossAngle));
  data.leftOfTrack = offSine > 0;

  data.arrived = approach.passed;
  data.within500Feet = data.distance < k500Feet;
  data.within200Feet = data.distance < k200Feet;
  data.nearLeg = data.crossTrack < kTenNauticalMiles && data.distance < approach.leg.length + kTenNauticalMiles;
}

void DescribeProgress(NavigationData& data, const VelocityRecord& velocity) {
  const double error = WrapToPi(data.bearing - velocity.course.value_or(0));
  data.turnLeft = error < 0;
  data.bearingError = static_cast<float>(std::abs(error));
  data.vmg = std::max(0.0F, std::cos(data.bearingError) * velocity.speed);
  if (data.vmg < kSlowestForEstimates || data.distance < kNearestForEstimates) return;

  data.timeToGo = data.distance / data.vmg;
  const float offLeg = std::asin(std::min(1.0F, data.crossTrack / data.distance));
  data.speedAlongLeg = velocity.speed * std::cos(data.bearingError - offLeg);
  if (data.speedAlongLeg >= kSlowestForEstimates) data.eta = static_cast<float>((GetGpsTime() + data.timeToGo).seconds);
}

}  // namespace

void UpdateNavigationForFix() {
  const Lock lock = LockGlobalData();
  const auto fix = GetCurrentFix();
  const auto velocity = GetVelocityRecord();
  if (!fix || !velocity) return;

  auto course = Course::Find();
  const auto approach = course ? FollowLegs(*course, fix->position, *velocity) : std::nullopt;
  if (!approach) {
    InvalidateNavigationData();
    UpdateXteAlarm(false);
    return;
  }

  NavigationData data;
  data.position = fix->position;
  data.time = fix->time;
  course->Describe(data);
  DescribeApproach(data, *approach);
  DescribeProgress(data, *velocity);
  UpdateXteAlarm(ReadSettings(setting::CrossTrackPreset) != 0 &&
                 data.crossTrack > ReadSettings(setting::CrossTrackLimit));
  StoreNavigationData(data);
  if (data.arrived && data.targetKind == TargetKind::TrackBack) NoteTrackBackArrival();
}

}  // namespace plotvista
