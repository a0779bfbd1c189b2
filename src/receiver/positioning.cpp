#include "receiver/positioning.h"

#include "core/alarms/alarm_monitor.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "receiver/internal/no_position.h"

namespace plotvista {

Positioning::Positioning(Setup setup)
    : scheduling_(setup.pace.engine),
      recorder_(setup.antennaNote),
      intake_(std::move(setup.onFix)),
      engine_(intake_, setup.pace.engine),
      base_(engine_.Engine()),
      link_({engine_, recorder_, setup.host}, std::move(setup.commandLinePort),
            setup.pace.receiverClock ? *setup.pace.receiverClock : TheClock()) {}

void Positioning::Start() {
  engine_.StartPositionEngine();
  if (scheduling_ == engine::Scheduling::Threads) recorder_.StartThread();
  link_.Start();
}

void Positioning::StartAfresh() {
  link_.StopReceiver();
  if (base_.IsRunning()) base_.StopBaseCorrectionOutput();
  recorder_.StopRawDataSession();
  vectors_.CloseVectorFile();
  ReportNoReceiver();  // It may have been left behind.
  ClearRecentFixes();
  InterruptTrip();
  engine_.ResetPositionEngine();
  if (ReadSettings(setting::ReceiverMode) == ReceiverMode::PostProcessing) {
    RenewDataCollectionAlarms();
    recorder_.StartWithNextEpoch();
  }
  link_.StartReceiver();
}

void Positioning::Stop() {
  link_.Stop();
  recorder_.StopThread();
  recorder_.StopRawDataSession();
  base_.ShutDown();
  engine_.StopPositionEngine();
  vectors_.CloseVectorFile();
}

}  // namespace plotvista
