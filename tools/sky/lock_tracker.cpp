#include "tools/sky/lock_tracker.h"

#include <utility>

namespace plotvista::sky {

void LockTracker::Update(const Epoch& epoch) {
  constexpr Millis kLongLock = std::chrono::hours(1);
  constexpr Millis kShortGap = std::chrono::seconds(15);
  const bool interrupted = lastInterval_ && epoch.time - *lastTime_ > std::max(kShortGap, *lastInterval_ * 5 / 2);
  const auto before = std::exchange(arcStarts_, {});
  for (const auto& [prn, signal, l2] : epoch.observations) {
    if (signal.phase == 0) continue;
    if (!lastTime_) {
      arcStarts_.at(prn) = epoch.time - kLongLock;
    } else {
      arcStarts_.at(prn) = signal.lossOfLock || interrupted ? epoch.time : before.at(prn).value_or(epoch.time);
    }
  }
  if (lastTime_) lastInterval_ = epoch.time - *lastTime_;
  lastTime_ = epoch.time;
}

std::optional<Millis> LockTracker::LockTime(int prn) const {
  if (!arcStarts_.at(prn)) return std::nullopt;
  return *lastTime_ - *arcStarts_[prn];
}

}  // namespace plotvista::sky
