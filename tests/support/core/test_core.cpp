#include "tests/support/core/test_core.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/angles.h"
#include "core/geodesy/ellipsoid.h"

namespace plotvista::test {

bool TestCore::Restart() {
  core_.reset();
  core_ = std::make_unique<NavigationCore>();
  const Result<bool> found = StartDataStores([] {});
  EXPECT_TRUE(found) << found.Error().message;
  return found && *found;
}

LatLon Degrees(double latitude, double longitude) { return {ToRadians(latitude), ToRadians(longitude)}; }

LatLon Offset(LatLon origin, double north, double east) {
  return {origin.latitude + north / kMeanEarthRadius,
          WrapToPi(origin.longitude + east / (kMeanEarthRadius * std::cos(origin.latitude)))};
}

FixRecord MakeFix(LatLon position, float height) {
  return {.position = position,
          .height = height,
          .ecef = GeodeticToEcef({position, height}),
          .time = GetGpsTimeDouble(),
          .pdop = 1.8F,
          .hdop = 1.0F,
          .vdop = 1.5F,
          .satellitesUsed = 8,
          .satellites = {2, 5, 7, 13, 15, 20, 28, 30},
          .mode = FixMode::ThreeD};
}

VelocityRecord MakeVelocity(float speed, float course) {
  return {.north = speed * std::cos(course), .east = speed * std::sin(course), .speed = speed, .course = course};
}

void DeliverFix(const FixRecord& fix, const VelocityRecord& velocity) {
  ProcessSolutionFix(fix, velocity);
  SetStatus({Status::GpsTimeKnown, Status::PositionAvailable});
  UpdateNavigationForFix();
}

void DeliverFix(LatLon position, float speed, float course) {
  DeliverFix(MakeFix(position), MakeVelocity(speed, course));
}

int AddTestWaypoint(std::string_view name, LatLon position) {
  const auto slot = AddWaypoint({.name = name, .position = position});
  EXPECT_TRUE(slot) << "no room for waypoint " << name;
  return slot.value_or(-1);
}

void AddTestRoute(int route, const std::vector<int>& slots) {
  std::vector<RoutePointRef> points;
  for (const int slot : slots) points.push_back({slot});
  EXPECT_TRUE(BuildRoute(route, points)) << "route " << route << " was refused";
}

}  // namespace plotvista::test
