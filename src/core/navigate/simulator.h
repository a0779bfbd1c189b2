#pragma once

#include "base/singleton.h"
#include "core/store/fix_record.h"
#include "core/store/route_store.h"
#include "core/store/setting_values.h"

// Moves the unit without a receiver, from the current fix on. Its fixes enter the stores like real ones. It runs while
// `Status::SimulatorRunning` is set. Main thread only.

namespace plotvista {

/// The triangle through SIM001, SIM002 and SIM003 that the simulator builds around its start.
inline constexpr int kSimulatorRoute = kRouteCount - 1;

struct SimulatorOptions {
  /// In user mode it keeps to `speed` and `heading`; otherwise it steers for the target at 25 mph.
  SimulatorMode mode = SimulatorMode::Automatic;
  float speed = 0;    ///< Metres per second
  float heading = 0;  ///< Radians from true north
  bool withoutRoute = false;
};

/// While it runs, this only changes mode, speed and heading. False without a fix to start from; also false, though it
/// runs, when there is no room for the route's waypoints.
bool StartSimulator(const SimulatorOptions& options);
/// The last simulated fix stays the current one, but no longer counts as an available position. The odometers, the trip
/// computer and its top speed are again what they were at the start, but for a reset.
void StopSimulator();
/// Makes the fix for the present GPS time. Called at every screen refresh while the simulator runs.
void RunSimulatorStep();
/// Whether the route in that place is the simulator's own.
bool HasSimulatorRoute();
/// A SIM waypoint that another route uses stays, and so does one that the user has made or edited.
void RemoveSimulatorRoute();

/// The state behind the functions above.
struct SimulatorState : Singleton<SimulatorState> {
  SimulatorOptions options;
  int stepsWithWobble = 0;
  float wobble = 0;  ///< Radians added to the bearing, so that there is a cross-track error to show
};

}  // namespace plotvista
