#include "platform/display/unattended_display.h"

namespace plotvista {

DisplayEvent UnattendedDisplay::WaitEvent() {
  std::unique_lock lock(mutex_);
  changed_.wait_until(lock, nextTick_, [this] { return woken_; });
  woken_ = false;
  const auto now = std::chrono::steady_clock::now();
  if (now < nextTick_) return {DisplayEvent::Kind::Wake};
  nextTick_ = now + kTickPeriod;
  return {DisplayEvent::Kind::Tick};
}

void UnattendedDisplay::Wake() {
  const std::lock_guard lock(mutex_);
  woken_ = true;
  changed_.notify_one();
}

}  // namespace plotvista
