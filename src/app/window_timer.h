#pragma once

#include "platform/time/clock.h"

namespace plotvista {

/// What the main thread does every 700 ms: it refreshes the front screen, moves the simulator on, looks for alarm
/// conditions and shows the alarms, and shuts down on an empty battery.
class WindowTimer {
 public:
  explicit WindowTimer(const Clock& clock) : clock_(clock), start_(clock.Now()) {}

  void Run();

 private:
  void ShowAlarms();

  const Clock& clock_;
  Duration start_;
  bool shutdownPopupShown_ = false;
};

}  // namespace plotvista
