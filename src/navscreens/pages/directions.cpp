#include "navscreens/pages/directions.h"

#include <cmath>

#include "base/angles.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "core/values/headings.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr double kSkyValidRadians = ToRadians(1);
constexpr double kSkyValidSeconds = 240;

std::optional<Directions::Destination> FindDestination(LatLon from) {
  const std::optional<int> slot = GetTargetWaypoint();
  const std::optional<WaypointRecord> waypoint = slot ? GetWaypoint(*slot) : std::nullopt;
  if (!waypoint) return std::nullopt;
  const std::optional<NavigationData> navigation = GetNavigationData();
  const float bearing =
      navigation ? navigation->bearing : ComputeDistanceBearing(from, waypoint->position).initialCourse;
  return Directions::Destination{ToDegrees(bearing), waypoint->symbol};
}

std::optional<double> AzimuthIfRisen(SkyPosition body) {
  return body.altitude >= 0 ? std::optional<double>(body.azimuth) : std::nullopt;
}

}  // namespace

double Directions::OffCourse(double direction) const { return std::remainder(direction - course, 360); }

Directions DirectionReader::Read() {
  Directions directions;
  directions.course = ToDegrees(GetVelocityRecord().value_or(VelocityRecord()).course.value_or(0));
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!fix) return directions;

  if (ReadSettings(setting::NorthReference) == NorthReference::Magnetic) {
    directions.north = ToDegrees(GetMagneticVariation(fix->position));
  }
  directions.destination = FindDestination(fix->position);
  const SunMoonPositions& bodies = SunAndMoonFrom(fix->position);
  directions.sun = AzimuthIfRisen(bodies.sun);
  directions.moon = AzimuthIfRisen(bodies.moon);
  return directions;
}

const SunMoonPositions& DirectionReader::SunAndMoonFrom(LatLon observer) {
  const WeekTime now = GetGpsTime();
  const bool valid = sky_ && std::abs(observer.latitude - sky_->observer.latitude) <= kSkyValidRadians &&
                     std::abs(observer.longitude - sky_->observer.longitude) <= kSkyValidRadians &&
                     std::abs(now - sky_->time) <= kSkyValidSeconds;
  if (!valid) sky_ = Sky{observer, now, ComputeSunMoonPositions(observer, now.week, now.seconds)};
  return sky_->bodies;
}

}  // namespace plotvista
