#include "kit/message_queue.h"

namespace plotvista {

void KitMessageQueue::Push(KitMessage message) {
  const std::lock_guard lock(mutex_);
  messages_.push_back(std::move(message));
  if (messages_.size() == 1) display_.Wake();
}

void KitMessageQueue::PushAfter(std::chrono::milliseconds delay, KitMessage message) {
  const std::lock_guard lock(mutex_);
  delayed_.push_back({delay, std::move(message)});
}

void KitMessageQueue::TimerTick() {
  const std::lock_guard lock(mutex_);
  const auto isDue = [](const Delayed& entry) { return entry.remaining.count() <= 0; };
  for (Delayed& entry : delayed_) {
    entry.remaining -= kTickPeriod;
    if (isDue(entry)) messages_.push_back(std::move(entry.message));
  }
  std::erase_if(delayed_, isDue);
}

std::optional<KitMessage> KitMessageQueue::Pop() {
  const std::lock_guard lock(mutex_);
  if (messages_.empty()) return std::nullopt;
  KitMessage message = std::move(messages_.front());
  messages_.pop_front();
  return message;
}

}  // namespace plotvista
