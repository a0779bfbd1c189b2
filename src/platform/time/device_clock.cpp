#include "platform/time/device_clock.h"

namespace plotvista {

void SetSystemClockFromGps(WeekTime utc) {
  constexpr int kLastWeek = 11530;  // The end of 2200, safely within what 64 bits of nanoseconds hold.
  utc = NormaliseGpsTime(utc);
  if (utc.week < 0 || utc.week > kLastWeek) return;
  DeviceClock::Instance().SetUtc(std::chrono::floor<Milliseconds>(ToUtcInstant(utc)));
}

void SetLocalClockFromGps(WeekTime local) { SetSystemClockFromGps(LocalToUtc(local, GetLocalUtcOffsetSeconds())); }

WeekTime GetSystemTimeAsGps() { return ToWeekTime(std::chrono::floor<std::chrono::seconds>(TheClock().UtcNow())); }

WeekTime GetLocalTimeAsGps() { return UtcToLocal(GetSystemTimeAsGps(), GetLocalUtcOffsetSeconds()); }

int GetLocalUtcOffsetSeconds() { return static_cast<int>(TheClock().LocalOffset().count()); }

std::uint32_t ReadTickCounter() { return DeviceClock::Instance().RefreshTickCount() * kTicksPerRefresh; }

}  // namespace plotvista
