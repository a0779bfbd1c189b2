#pragma once

#include <condition_variable>
#include <mutex>

#include "platform/display/display.h"

namespace plotvista {

/// For running without a screen: nothing is shown and no key arrives, but the ticks come in real time.
class UnattendedDisplay final : public Display {
 public:
  void Present() override {}
  DisplayEvent WaitEvent() override;
  void Wake() override;
  void RequestAttention() override {}
  bool HasUser() const override { return false; }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  bool woken_ = false;
  std::chrono::steady_clock::time_point nextTick_;
};

}  // namespace plotvista
