#include "receiver/internal/no_position.h"

#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "platform/threads/locks.h"
#include "receiver/nmea/nmea_output.h"

namespace plotvista {

void ClearPositionAvailable() {
  const Lock lock = LockGlobalData();
  if (HasStatus(Status::SimulatorRunning)) return;
  ClearStatus(Status::PositionAvailable);
  // The last speed, and the arrival time that it gave, would go on looking like the present ones.
  InvalidateVelocity();
  InvalidateNavigationData();
}

void ReportNoPosition(WeekTime gps) {
  const Lock lock = LockGlobalData();
  ClearPositionAvailable();
  if (!HasStatus(Status::SimulatorRunning)) ProcessNoPosition(gps);
  SignalNmeaOutput();
}

}  // namespace plotvista
