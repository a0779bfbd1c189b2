#pragma once

#include <concepts>

#include "platform/time/device_clock.h"

namespace plotvista {

/// For records that come one by one, where others wait for each write: a medium that takes long for one gets the next
/// records together, after a pause.
class PacedWrites {
 public:
  /// False when `write` is. During a pause it is not called.
  bool Write(std::predicate auto write) {
    constexpr Milliseconds kSlow{200};
    constexpr int kPause = 10;  // Times as long as the write
    const Duration start = TheClock().Now();
    if (start < pausesUntil_) return true;
    const bool written = write();
    const Duration taken = TheClock().Now() - start;
    if (taken >= kSlow) pausesUntil_ = start + kPause * taken;
    return written;
  }

 private:
  Duration pausesUntil_{};
};

}  // namespace plotvista
