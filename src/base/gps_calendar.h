#pragma once

#include <cstdint>

// The Gregorian calendar counted from the start of GPS time, 1980-01-06 00:00:00. Every day here has 86400 seconds:
// whoever wants UTC takes the leap seconds off first.

namespace plotvista {

inline constexpr int kSecondsPerDay = 86400;
inline constexpr int kSecondsPerWeek = 7 * kSecondsPerDay;
inline constexpr int kMillisecondsPerWeek = 1000 * kSecondsPerWeek;

/// GPS time minus UTC since 2017-01-01 (IERS Bulletin C), used until the receiver reports the current value.
inline constexpr int kDefaultLeapSeconds = 18;

/// The start of GPS time in seconds since 1970-01-01.
inline constexpr std::int64_t kGpsEpochInUnixTime = 315964800;

struct CalendarTime {
  int year = 1980;
  int month = 1;  ///< 1 to 12
  int day = 6;    ///< 1 to 31
  int hour = 0;
  int minute = 0;
  int second = 0;

  bool operator==(const CalendarTime&) const = default;
};

/// Whole seconds since the start of GPS time; negative before it.
std::int64_t ToGpsSeconds(const CalendarTime& time);
CalendarTime ToCalendarTime(std::int64_t gpsSeconds);

/// `month` is 1 to 12.
int DaysInMonth(int year, int month);

/// 1 for the first of January.
int DayOfYear(const CalendarTime& time);

}  // namespace plotvista
