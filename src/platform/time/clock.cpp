#include "platform/time/clock.h"

#include <algorithm>
#include <ctime>

#include "platform/threads/event.h"

namespace plotvista {

bool Clock::Sleep(Duration duration, const std::stop_token& stop) const {
  Event never;
  never.WaitFor(*this, duration, stop);
  return !stop.stop_requested();
}

Duration SystemClock::Now() const { return std::chrono::steady_clock::now() - start_; }

Duration SystemClock::TimeAsleep() const {
  const auto read = [](clockid_t clock) {
    std::timespec time{};
    clock_gettime(clock, &time);
    return std::chrono::seconds(time.tv_sec) + Duration(time.tv_nsec);
  };
  const Duration awake = read(CLOCK_MONOTONIC);
  return read(CLOCK_BOOTTIME) - awake;
}

UtcInstant SystemClock::UtcNow() const { return std::chrono::system_clock::now(); }

std::chrono::seconds SystemClock::LocalOffsetAt(UtcInstant utc) const {
  const std::time_t time = std::chrono::floor<std::chrono::seconds>(utc).time_since_epoch().count();
  std::tm local{};
  return std::chrono::seconds(localtime_r(&time, &local) ? local.tm_gmtoff : 0);
}

Duration SystemClock::RealTimeBefore(Duration deadline) const { return std::max(deadline - Now(), Duration::zero()); }

}  // namespace plotvista
