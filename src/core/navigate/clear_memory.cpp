#include "core/navigate/clear_memory.h"

#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "core/store/map_link.h"
#include "core/store/memory_file.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"

namespace plotvista {

void ClearMemoryAndRestart(const std::function<void()>& requestRestart) {
  DeleteDataStore();
  requestRestart();
}

void ClearTrackLogAndRedraw() {
  const Lock lock = LockGlobalData();
  if (IsTrackBackActive()) ResetTrackBack();
  ClearTrackLog();
  NotifyMap(MapChange::Content);
}

void ClearAllWaypointsAndRoutes() {
  const Lock lock = LockGlobalData();
  ClearAllRoutes();
  DeleteAllWaypoints();
}

void ClearAllRoutes() {
  const Lock lock = LockGlobalData();
  CancelGoTo();
  EmptyAllRoutes();
  ClearNavigationTarget();
}

}  // namespace plotvista
