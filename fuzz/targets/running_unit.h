#pragma once

#include <tuple>

#include "core/navigation_core.h"
#include "fuzz/targets/handheld.h"
#include "mapstore/container/map_containers.h"
#include "receiver/host/host_link.h"
#include "receiver/positioning.h"

namespace plotvista::fuzz {

/// The application without its screens and threads: stores, engine and host link.
struct RunningUnit : Handheld {
  /// Starts from this "MEMORY.DAT", if there is one.
  explicit RunningUnit(ByteSpan memoryFile = {}) {
    if (!memoryFile.empty()) Store(kMemoryFileName, memoryFile);
    std::ignore = StartDataStores([] {});
    positioning = std::make_unique<Positioning>(
        Positioning::Setup{.host = host, .pace = {.engine = engine::Scheduling::LockStep}});
  }

  std::unique_ptr<NavigationCore> core = std::make_unique<NavigationCore>();
  MapContainers maps;
  HostLink host{{[] {}, [] {}, [] { return std::vector<MapGroupName>(); }}};
  std::unique_ptr<Positioning> positioning;
};

/// Makes a fix at this moment the current one.
inline void DeliverFix() {
  ProcessSolutionFix(
      {.position = {0.86, 0.037}, .time = GetGpsTimeDouble(), .satellitesUsed = 4, .mode = FixMode::ThreeD},
      {.north = 1, .speed = 1});
  SetStatus({Status::GpsTimeKnown, Status::PositionAvailable});
  UpdateNavigationForFix();
}

}  // namespace plotvista::fuzz
