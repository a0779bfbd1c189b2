#pragma once

#include <condition_variable>
#include <mutex>
#include <stop_token>

#include "platform/time/clock.h"

namespace plotvista {

/// A signal from one thread to another. It stays set until one wait has taken it. Waiting does not allocate.
class Event {
 public:
  void Set();

  /// True when the event was set; false when `stop` was requested first.
  bool Wait(const std::stop_token& stop);
  /// As `Wait`, and false also once `timeout` has passed on `clock`.
  bool WaitFor(const Clock& clock, Duration timeout, const std::stop_token& stop = {});

 private:
  void WakeWaiters();

  std::mutex mutex_;
  std::condition_variable changed_;
  bool set_ = false;
};

}  // namespace plotvista
