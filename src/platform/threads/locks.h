#pragma once

#include <mutex>

namespace plotvista {

/// A lock that its holder may take again.
using CriticalSection = std::recursive_mutex;

/// Holds a critical section until the end of the scope: `const Lock lock = LockGlobalData();`
using Lock = std::unique_lock<CriticalSection>;

/// Guards the records that the main thread and the receiver's threads both change: fixes, track log, waypoints, routes,
/// alarms, almanac and job records. Hold it only to copy or update a record.
[[nodiscard]] Lock LockGlobalData();

/// Guards writes to the open raw-data file, and its closing.
[[nodiscard]] Lock LockRawLog();

}  // namespace plotvista
