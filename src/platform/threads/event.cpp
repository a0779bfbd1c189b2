#include "platform/threads/event.h"

#include <utility>

namespace plotvista {

void Event::Set() {
  const std::lock_guard lock(mutex_);
  set_ = true;
  changed_.notify_all();
}

bool Event::Wait(const std::stop_token& stop) {
  const std::stop_callback onStop(stop, [this] { WakeWaiters(); });
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [&] { return set_ || stop.stop_requested(); });
  return !stop.stop_requested() && std::exchange(set_, false);
}

bool Event::WaitFor(const Clock& clock, Duration timeout, const std::stop_token& stop) {
  const Duration deadline = clock.Now() + timeout;
  const std::stop_callback onStop(stop, [this] { WakeWaiters(); });
  std::unique_lock lock(mutex_);
  while (!set_ && !stop.stop_requested() && clock.Now() < deadline) {
    changed_.wait_for(lock, clock.RealTimeBefore(deadline));
  }
  return !stop.stop_requested() && std::exchange(set_, false);
}

void Event::WakeWaiters() {
  // With the mutex held, a waiter is either before its look at the stop flag or already asleep: no wake-up is lost.
  const std::lock_guard lock(mutex_);
  changed_.notify_all();
}

}  // namespace plotvista
