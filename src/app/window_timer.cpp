#include "app/window_timer.h"

#include "core/alarms/alarm_monitor.h"
#include "core/navigate/simulator.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "kit/desktop.h"
#include "platform/power.h"
#include "platform/time/device_clock.h"
#include "receiver/stores/receiver_status.h"
#include "shell/alarms/alarm_popup.h"
#include "shell/menu/sibling_program.h"

namespace plotvista {
namespace {

/// The receiver's time to find its satellites before their lack is an alarm.
constexpr std::chrono::seconds kAlarmMonitorDelay{15};
constexpr int kEmptyBatteryPermille = 10;
/// A desktop that may sleep again does so at once when nobody has touched it for long, and a receiver comes back from a
/// loose plug or a new battery.
constexpr std::chrono::minutes kAwakeWithoutReceiver{5};

bool IsPanningTheMap() {
  return TheDesktop().Keys().KeyRepeatCount() > 0 && ReadSettings(setting::CurrentPage) == PageId::Map;
}

}  // namespace

void WindowTimer::Run() {
  if (IsSiblingProgramRunning()) return;
  if (!IsPanningTheMap()) TheDesktop().PostRefresh();
  DeviceClock::Instance().CountRefresh();
  // Daylight saving may begin while the program runs, and GPS may have set another date.
  WriteSettings(setting::LocalUtcOffset, GetLocalUtcOffsetSeconds());
  if (HasStatus(Status::SimulatorRunning)) RunSimulatorStep();
  if (clock_.Now() - start_ > kAlarmMonitorDelay) MonitorAlarmConditions();
  ShowAlarms();
  KeepHostAwake();
}

void WindowTimer::ShowAlarms() {
  if (shutdownPopupShown_) return;
  if (IsExternalPower() || GetBatteryPermille() > kEmptyBatteryPermille) return AlarmPump();
  TheDesktop().Add<ShutdownPopup>();
  shutdownPopupShown_ = true;
}

/// A survey goes on for hours without a key.
void WindowTimer::KeepHostAwake() {
  if (IsReceiverSending()) receiverHeard_ = clock_.Now();
  TheDesktop().KeepAwake(receiverHeard_ && clock_.Now() - *receiverHeard_ < kAwakeWithoutReceiver);
}

}  // namespace plotvista
