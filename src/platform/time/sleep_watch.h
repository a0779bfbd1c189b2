#pragma once

#include <atomic>
#include <functional>

#include "base/singleton.h"
#include "platform/time/device_clock.h"

namespace plotvista {

/// Notices that the machine has slept: its lid was closed, its power key pressed, or its battery low. After more than a
/// nap it may be anywhere, so whatever was under way counts as switched off.
class SleepWatch : public Singleton<SleepWatch> {
 public:
  static constexpr std::chrono::minutes kLongestNap{1};

  explicit SleepWatch(const Clock& clock) : clock_(clock), wokenAt_(clock.TimeAsleep()) {}

  /// From the moment of waking until `Attend` has dealt with it. What comes in meanwhile belongs to nothing that is
  /// still under way. Any thread may ask.
  bool HasSlept() const { return TimeSlept() > kLongestNap; }
  /// Until then, how long it has slept.
  Duration TimeSlept() const { return clock_.TimeAsleep() - wokenAt_.load(); }

  /// For one thread, again and again, so that naps do not add up. After more than a nap it calls `endAll`.
  void Attend(const std::function<void()>& endAll) {
    const Duration asleep = clock_.TimeAsleep();  // The machine may go to sleep again at any point here.
    if (asleep - wokenAt_.load() > kLongestNap) endAll();
    wokenAt_ = asleep;
  }

 private:
  const Clock& clock_;
  std::atomic<Duration> wokenAt_;  ///< The time asleep until then.
};

/// Whether it has been more than a nap since `Clock::TimeAsleep` was that: for what a question has kept waiting.
inline bool HasSleptSince(Duration timeAsleep) {
  return TheClock().TimeAsleep() - timeAsleep > SleepWatch::kLongestNap;
}

}  // namespace plotvista
