#include "platform/display/memory_display.h"

#include <utility>

namespace plotvista {

DisplayEvent MemoryDisplay::WaitEvent() {
  std::unique_lock lock(mutex_);
  if (events_.empty()) {
    if (std::exchange(woken_, false)) return {DisplayEvent::Kind::Wake};
    scriptsTurn_ = true;
    turnChanged_.notify_all();
    turnChanged_.wait(lock, [this] { return !scriptsTurn_; });
    if (events_.empty()) return {DisplayEvent::Kind::Wake};
  }
  const DisplayEvent event = events_.front();
  events_.pop_front();
  return event;
}

void MemoryDisplay::Wake() {
  const std::lock_guard lock(mutex_);
  woken_ = true;
}

void MemoryDisplay::Play(const std::vector<DisplayEvent>& events) {
  std::unique_lock lock(mutex_);
  const auto guiRests = [this] { return scriptsTurn_ || ended_; };
  turnChanged_.wait(lock, guiRests);
  events_.assign(events.begin(), events.end());
  scriptsTurn_ = false;
  turnChanged_.notify_all();
  turnChanged_.wait(lock, guiRests);
}

void MemoryDisplay::ReportEnded() {
  const std::lock_guard lock(mutex_);
  ended_ = true;
  turnChanged_.notify_all();
}

bool MemoryDisplay::HasEnded() const {
  const std::lock_guard lock(mutex_);
  return ended_;
}

}  // namespace plotvista
