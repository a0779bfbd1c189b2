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
#include "core/store/track_log.h"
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
constexpr float kArrived = 10;              // Metres, as the nearest arrival alarm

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

  void NoteEnd() const {
    if (kind_ == TargetKind::TrackBack) ResumeTrackRecording(TrackPause::TrackBack);
    NoteRouteTravelled(route_);
  }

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
  float nearest = NavigationData().nearest;
  bool passed = false;

  /// At the target, from the leg to the position; positive when that lies to the left of the leg.
  double OffAngle() const { return toTarget.reverseCourse - leg.reverseCourse; }

  /// Metres from a leg that leads away from the target in that course: square to its line, or from its end.
  double DistanceOff(double course) const {
    const double angle = std::abs(WrapToPi(toTarget.reverseCourse - course));
    return toTarget.length * std::sin(std::min(angle, kHalfPi));
  }
};

/// Whether the unit still moves along the leg rather than the next, or stands and did so before. Both courses here lead
/// away from the turn.
bool MovesAlong(const RouteLeg& leg, const RouteLeg& next, const VelocityRecord& velocity) {
  return velocity.course &&
         std::cos(*velocity.course - leg.reverseCourse) + std::cos(*velocity.course - next.initialCourse) < 0;
}

/// A leg ends when the unit goes away from its target, having been there, having come past it, or being nearer to the
/// next leg. Where the route leads back beside the leg, both are as near, so there it must have gone back along it. At
/// the target, the line square to the leg is the end. At the first fix on a leg nothing is known of the way there, and
/// the place alone counts.
bool HasPassed(Approach& approach, const std::optional<RouteLeg>& next, const VelocityRecord& velocity) {
  constexpr float kAway = 1.8F;   // Times the nearest: more than steps during a rest, or the road to a turn-off.
  constexpr float kFarOff = 500;  // Metres: more than the way back to the car, from which stakes are fetched.
  const float distance = approach.toTarget.length;
  const float atPoint = std::min(kArrived, approach.leg.length / 5);  // Stakes may be a few metres apart.
  const bool isFirstFix = std::isinf(approach.nearest);
  approach.nearest = std::min(approach.nearest, distance);
  const bool wasThere = approach.nearest < atPoint;
  const double remaining = distance * std::cos(approach.OffAngle());  // Metres along the leg
  if (remaining < 0) return !next || isFirstFix || wasThere || distance > kAway * approach.nearest;

  const float away = kAway * approach.nearest - velocity.speed;  // A second ahead, for cars that cut a turn
  const bool goesAway = isFirstFix || distance > std::max(approach.nearest, away);
  if (!next || !goesAway || MovesAlong(approach.leg, *next, velocity)) return false;

  const double nearerToNext =
      approach.DistanceOff(approach.leg.reverseCourse) - approach.DistanceOff(next->initialCourse);
  const bool leadsBack = nearerToNext > -std::max(atPoint, distance / 10);
  const bool isFarOff = distance > std::max(kFarOff, 5 * approach.leg.length);  // From a leg that may lead nowhere
  return wasThere || nearerToNext > atPoint || ((leadsBack || isFarOff) && remaining > away);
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
  for (auto before = GetNavigationData();; course.Advance(), before.reset()) {
    const auto leg = course.CurrentLeg();
    if (!leg) return std::nullopt;
    const auto from = GetWaypoint(leg->from.slot);
    const auto target = GetWaypoint(leg->to.slot);
    if (!target) return std::nullopt;

    Approach approach{.leg = leg->leg,
                      .from = from.value_or(*target),
                      .target = *target,
                      .toTarget = ComputeDistanceBearing(position, target->position)};
    if (before && before->target == target->position) approach.nearest = before->nearest;
    if (course.LeadsToPlace()) CheckArrival(leg->to.slot, approach.toTarget.length);
    const auto next = course.NextLeg();
    approach.passed = HasPassed(approach, next, velocity);
    if (!next && (approach.passed || approach.toTarget.length < kArrived)) course.NoteEnd();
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
  data.nearest = approach.nearest;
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
