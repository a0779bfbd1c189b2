#include "platform/time/device_clock.h"

namespace plotvista {
namespace {

int OffsetAt(UtcInstant utc) { return static_cast<int>(TheClock().LocalOffsetAt(utc).count()); }

}  // namespace

void SetSystemClockFromGps(WeekTime utc) {
  constexpr int kLastWeek = 11530;  // The end of 2200, safely within what 64 bits of nanoseconds hold.
  utc = NormaliseGpsTime(utc);
  if (utc.week < 0 || utc.week > kLastWeek) return;
  DeviceClock::Instance().SetUtc(std::chrono::floor<Milliseconds>(ToUtcInstant(utc)));
}

void SetLocalClockFromGps(WeekTime local) {
  // The device clock may still be on the other side of a change to or from daylight saving.
  const WeekTime near = LocalToUtc(local, GetLocalUtcOffsetSeconds());
  SetSystemClockFromGps(LocalToUtc(local, OffsetAt(ToUtcInstant(near))));
}

WeekTime GetSystemTimeAsGps() { return ToWeekTime(std::chrono::floor<std::chrono::seconds>(TheClock().UtcNow())); }

WeekTime GetLocalTimeAsGps() { return UtcToLocal(GetSystemTimeAsGps(), GetLocalUtcOffsetSeconds()); }

int GetLocalUtcOffsetSeconds() { return OffsetAt(TheClock().UtcNow()); }

std::uint32_t ReadTickCounter() { return DeviceClock::Instance().RefreshTickCount() * kTicksPerRefresh; }

}  // namespace plotvista
