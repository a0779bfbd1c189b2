#include "tools/sky/instant.h"

namespace plotvista::sky {
namespace {

/// The months that began after a leap second.
constexpr CalendarTime kLeapMonths[] = {
    {1981, 7, 1}, {1982, 7, 1}, {1983, 7, 1}, {1985, 7, 1}, {1988, 1, 1}, {1990, 1, 1},
    {1991, 1, 1}, {1992, 7, 1}, {1993, 7, 1}, {1994, 7, 1}, {1996, 1, 1}, {1997, 7, 1},
    {1999, 1, 1}, {2006, 1, 1}, {2009, 1, 1}, {2012, 7, 1}, {2015, 7, 1}, {2017, 1, 1},
};
static_assert(std::size(kLeapMonths) == kDefaultLeapSeconds);

}  // namespace

Instant FromGpsCalendar(const CalendarTime& time) { return Instant(std::chrono::seconds(ToGpsSeconds(time))); }

CalendarTime ToGpsCalendar(Instant time) {
  return ToCalendarTime(std::chrono::floor<std::chrono::seconds>(time.time_since_epoch()).count());
}

std::chrono::seconds LeapSecondsAt(Instant time) {
  std::chrono::seconds leaps{};
  for (const CalendarTime& month : kLeapMonths) {
    if (time - leaps > FromGpsCalendar(month)) ++leaps;
  }
  return leaps;
}

Instant FromUtc(const CalendarTime& utc) {
  const Instant withoutLeaps = FromGpsCalendar(utc);
  return withoutLeaps + LeapSecondsAt(withoutLeaps + std::chrono::seconds(kDefaultLeapSeconds));
}

}  // namespace plotvista::sky
