#pragma once

#include <optional>

#include "platform/time/clock.h"

namespace plotvista {

/// What the main thread does every 700 ms: it refreshes the front screen, moves the simulator on, looks for alarm
/// conditions and shows the alarms, keeps the host awake while the receiver sends, and shuts down on an empty battery.
class WindowTimer {
 public:
  explicit WindowTimer(const Clock& clock) : clock_(clock), start_(clock.Now()) {}

  void Run();
  /// As at the start.
  void GiveReceiverTime() { start_ = clock_.Now(); }

 private:
  void ShowAlarms();
  void KeepHostAwake();

  const Clock& clock_;
  Duration start_;
  std::optional<Duration> receiverHeard_;
  bool shutdownPopupShown_ = false;
};

}  // namespace plotvista
