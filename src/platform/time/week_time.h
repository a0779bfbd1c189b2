#pragma once

#include <compare>

#include "base/gps_calendar.h"
#include "platform/time/clock.h"

namespace plotvista {

/// A time as full weeks since 1980-01-06 and seconds of the week. It may be on the GPS, UTC or local scale: the name of
/// the variable says which. Every function here gives seconds within [0, 604800).
struct WeekTime {
  int week = 0;
  double seconds = 0;

  auto operator<=>(const WeekTime&) const = default;
};

/// Carries whole weeks from the seconds into the week. Seconds that are no number, or absurdly large, count as 0.
WeekTime NormaliseGpsTime(WeekTime time);

WeekTime operator+(WeekTime time, double seconds);
WeekTime operator-(WeekTime time, double seconds);
/// In seconds.
double operator-(WeekTime later, WeekTime earlier);

/// The fraction of the second is dropped, never rounded up. `DayOfYear` takes the result.
CalendarTime GpsTimeToCalendar(WeekTime time);
WeekTime CalendarToGpsTime(const CalendarTime& time, double fractionOfSecond = 0);

/// The same UTC date and time in the other form.
WeekTime ToWeekTime(UtcInstant utc);
UtcInstant ToUtcInstant(WeekTime utc);

/// `zoneOffset` is the time-zone setting: local time minus UTC, in seconds.
inline WeekTime UtcToLocal(WeekTime utc, int zoneOffset) { return utc + zoneOffset; }
inline WeekTime LocalToUtc(WeekTime local, int zoneOffset) { return local - zoneOffset; }

/// The time with these seconds of week that lies nearest to `reference`.
WeekTime TimeOfWeekNear(double secondsOfWeek, WeekTime reference);

/// `seconds`, moved by whole weeks into [reference - 302400, reference + 302400).
int NormalizeGpsWeekSeconds(int seconds, int reference);

}  // namespace plotvista
