#include "engine/corrections/rtcm3/lock_time.h"

#include <algorithm>
#include <array>

namespace plotvista::engine {
namespace {

/// Below `endSeconds`, seconds = indicator x step - offset.
struct LockRange {
  int endSeconds;
  int step;
  int offset;
};

constexpr std::array<LockRange, 6> kLockRanges{
    {{24, 1, 0}, {72, 2, 24}, {168, 4, 120}, {360, 8, 408}, {744, 16, 1176}, {936, 32, 3096}}};
constexpr int kLongestLockIndicator = 127;
constexpr int kLongestReportedSeconds = 255;

}  // namespace

int lockTimeIndicator(int seconds) {
  for (const LockRange& range : kLockRanges) {
    if (seconds < range.endSeconds) return (seconds + range.offset) / range.step;
  }
  return kLongestLockIndicator;
}

int lockTimeFromIndicator(int indicator) {
  for (const LockRange& range : kLockRanges) {
    const int seconds = indicator * range.step - range.offset;
    if (seconds < range.endSeconds) return std::min(seconds, kLongestReportedSeconds);
  }
  return kLongestReportedSeconds;
}

}  // namespace plotvista::engine
