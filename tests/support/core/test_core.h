#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "core/navigation_core.h"
#include "tests/support/device/test_device.h"

namespace plotvista::test {

/// A handheld with its stores started: factory settings, no fix, no waypoints. Make it the first member of a fixture,
/// or a base of it.
class TestCore : public TestDevice {
 public:
  TestCore() { Restart(); }

  /// Ends the run without saving and starts the next. True when that found a MEMORY.DAT.
  bool Restart();

 private:
  std::unique_ptr<NavigationCore> core_;
};

LatLon Degrees(double latitude, double longitude);
/// So many metres from `origin`, on the sphere of navigation.
LatLon Offset(LatLon origin, double north, double east);

/// A three-dimensional fix from eight satellites, at the present GPS time.
FixRecord MakeFix(LatLon position, float height = 100);
/// `course` in radians.
VelocityRecord MakeVelocity(float speed, float course);

/// Takes a fix the whole way that a solution of the engine goes: stores, status and navigation.
void DeliverFix(const FixRecord& fix, const VelocityRecord& velocity = {});
void DeliverFix(LatLon position, float speed = 0, float course = 0);

/// These fail the running test when the store refuses. The first returns the slot.
int AddTestWaypoint(std::string_view name, LatLon position);
void AddTestRoute(int route, const std::vector<int>& slots);

}  // namespace plotvista::test
