#pragma once

#include <atomic>
#include <functional>
#include <vector>

#include "platform/threads/thread.h"

namespace plotvista {

/// While it lives, SIGINT, SIGTERM and SIGHUP (the terminal was closed) call a function in place of ending the process.
/// One at a time.
class TerminationSignals {
 public:
  /// `onSignal` runs on a thread of this object's, so it may do what a signal handler may not.
  explicit TerminationSignals(std::function<void()> onSignal);
  ~TerminationSignals();

  bool Received() const { return received_; }

 private:
  std::vector<int> handled_;
  std::atomic<bool> received_ = false;
  Thread thread_;
};

}  // namespace plotvista
