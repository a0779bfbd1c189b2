#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>

#include "platform/display/display.h"

namespace plotvista {

/// A display whose user is a script on another thread. The two threads take turns: the GUI thread runs only inside
/// Play, so between two calls the script may read the frame and touch whatever belongs to the GUI thread. Nothing
/// happens by itself, not even a tick.
class MemoryDisplay final : public Display {
 public:
  void Present() override {}
  DisplayEvent WaitEvent() override;
  void Wake() override;
  void KeepAwake(bool awake) override { keptAwake_ = awake; }
  void RequestAttention() override { ++attentionRequests_; }

  /// For the script: lets the GUI thread handle the events, and returns once it waits for more or has ended.
  void Play(const std::vector<DisplayEvent>& events);
  /// For the GUI thread, as its last act.
  void ReportEnded();
  bool HasEnded() const;
  /// For the script, between two calls.
  bool IsKeptAwake() const { return keptAwake_; }
  int AttentionRequests() const { return attentionRequests_; }

 private:
  mutable std::mutex mutex_;
  std::condition_variable turnChanged_;
  std::deque<DisplayEvent> events_;
  bool scriptsTurn_ = false;
  bool woken_ = false;
  bool ended_ = false;
  bool keptAwake_ = false;
  int attentionRequests_ = 0;  ///< whoever has the turn may use it
};

}  // namespace plotvista
