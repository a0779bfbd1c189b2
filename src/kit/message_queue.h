#pragma once

#include <deque>
#include <mutex>
#include <variant>

#include "kit/widget.h"
#include "platform/display/display.h"

namespace plotvista {

struct KitMessage {
  struct PenDown {
    Point point;
  };
  struct PenMove {
    Point point;
  };
  struct PenUp {
    Point point;
  };
  struct Refresh {};
  using Call = std::function<void()>;

  std::variant<Key, PenDown, PenMove, PenUp, Refresh, KitNotice, Call> content;
  /// Without one, the message goes to whatever is in front when its turn comes. With a destroyed one, it is dropped.
  std::optional<KitRef<KitWidget>> target;
};

/// The messages that wait for the GUI thread. Any thread may push.
class KitMessageQueue {
 public:
  explicit KitMessageQueue(Display& display) : display_(display) {}

  void Push(KitMessage message);
  void PushAfter(std::chrono::milliseconds delay, KitMessage message);

  /// Lets kTickPeriod pass for the delayed messages.
  void TimerTick();
  std::optional<KitMessage> Pop();

 private:
  struct Delayed {
    std::chrono::milliseconds remaining;
    KitMessage message;
  };

  Display& display_;
  std::mutex mutex_;
  std::deque<KitMessage> messages_;
  std::vector<Delayed> delayed_;
};

}  // namespace plotvista
