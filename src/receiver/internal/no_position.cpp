#include "receiver/internal/no_position.h"

#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"
#include "receiver/nmea/nmea_output.h"
#include "receiver/stores/receiver_status.h"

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

void ReportNoReceiver() {
  const Lock lock = LockGlobalData();
  ReceiverStatus::Instance().sending = false;
  ReceiverStatus::Instance().record = {};
  SetTrackedSatelliteCount(0);
  SetStationarySince(std::nullopt);
  ReportNoPosition(GetGpsTime());
}

}  // namespace plotvista
