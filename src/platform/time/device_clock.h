#pragma once

#include <atomic>
#include <cstdint>

#include "base/singleton.h"
#include "platform/time/clock.h"
#include "platform/time/week_time.h"

namespace plotvista {

/// `ReadTickCounter` advances by this much at each refresh of the screens, every 700 ms.
inline constexpr std::uint32_t kTicksPerRefresh = 256;

/// The handheld's settable clock: the machine's clock plus an offset. Setting it never touches the machine's clock.
class DeviceClock final : public Clock, public Singleton<DeviceClock> {
 public:
  explicit DeviceClock(const Clock& machine) : machine_(machine) {}

  Duration Now() const override { return machine_.Now(); }
  Duration TimeAsleep() const override { return machine_.TimeAsleep(); }
  UtcInstant UtcNow() const override { return machine_.UtcNow() + Duration(offset_.load()); }
  std::chrono::seconds LocalOffsetAt(UtcInstant utc) const override { return machine_.LocalOffsetAt(utc); }
  Duration RealTimeBefore(Duration deadline) const override { return machine_.RealTimeBefore(deadline); }

  void SetUtc(UtcInstant utc) { offset_ = (utc - machine_.UtcNow()).count(); }

  /// The window timer calls this at each refresh.
  void CountRefresh() { ++refreshTickCount_; }
  std::uint32_t RefreshTickCount() const { return refreshTickCount_; }

 private:
  const Clock& machine_;
  std::atomic<Duration::rep> offset_ = 0;
  std::atomic<std::uint32_t> refreshTickCount_ = 0;
};

/// The clock that the application measures and waits with.
inline const Clock& TheClock() { return DeviceClock::Instance(); }

// These only change the form of a time: they neither add nor remove leap seconds.

/// Sets the device clock, to the millisecond below. A time before 1980 or beyond the year 2200 is ignored.
void SetSystemClockFromGps(WeekTime utc);
void SetLocalClockFromGps(WeekTime local);
/// The device clock in whole seconds.
WeekTime GetSystemTimeAsGps();
WeekTime GetLocalTimeAsGps();

/// Local time minus UTC at the device clock's time, in the machine's time zone.
int GetLocalUtcOffsetSeconds();

/// The refreshes since the start, times `kTicksPerRefresh`.
std::uint32_t ReadTickCounter();

}  // namespace plotvista
