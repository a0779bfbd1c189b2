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

/// Guards the raw-data session from its opening to its closing. Take it before the global data lock, never inside it.
[[nodiscard]] Lock LockRawLog();

}  // namespace plotvista
