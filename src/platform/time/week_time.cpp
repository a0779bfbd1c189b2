#include "platform/time/week_time.h"

#include <cmath>
#include <cstdint>

namespace plotvista {
namespace {

constexpr UtcInstant kGpsEpoch{std::chrono::seconds(kGpsEpochInUnixTime)};

}  // namespace

WeekTime NormaliseGpsTime(WeekTime time) {
  constexpr double kLargestSeconds = 1e12;  // 30,000 years: the weeks carried always fit an int.
  if (!(std::abs(time.seconds) < kLargestSeconds)) return {time.week, 0};
  const double weeks = std::floor(time.seconds / kSecondsPerWeek);
  const WeekTime result{time.week + static_cast<int>(weeks), time.seconds - weeks * kSecondsPerWeek};
  // A tiny negative time rounds up to a whole week.
  return result.seconds < kSecondsPerWeek ? result : WeekTime{result.week + 1, 0};
}

WeekTime operator+(WeekTime time, double seconds) { return NormaliseGpsTime({time.week, time.seconds + seconds}); }

WeekTime operator-(WeekTime time, double seconds) { return time + -seconds; }

double operator-(WeekTime later, WeekTime earlier) {
  return static_cast<double>(later.week - earlier.week) * kSecondsPerWeek + (later.seconds - earlier.seconds);
}

CalendarTime GpsTimeToCalendar(WeekTime time) {
  time = NormaliseGpsTime(time);
  return ToCalendarTime(std::int64_t{time.week} * kSecondsPerWeek + static_cast<std::int64_t>(time.seconds));
}

WeekTime CalendarToGpsTime(const CalendarTime& time, double fractionOfSecond) {
  return NormaliseGpsTime({0, static_cast<double>(ToGpsSeconds(time))}) + fractionOfSecond;
}

WeekTime ToWeekTime(UtcInstant utc) {
  const Duration sinceEpoch = utc - kGpsEpoch;
  const auto weeks = std::chrono::floor<std::chrono::weeks>(sinceEpoch);
  return NormaliseGpsTime({static_cast<int>(weeks.count()), ToSeconds(sinceEpoch - weeks)});
}

UtcInstant ToUtcInstant(WeekTime utc) { return kGpsEpoch + std::chrono::weeks(utc.week) + FromSeconds(utc.seconds); }

WeekTime TimeOfWeekNear(double secondsOfWeek, WeekTime reference) {
  constexpr double kHalfWeek = kSecondsPerWeek / 2;
  const double ahead = secondsOfWeek - reference.seconds;
  const int carry = ahead > kHalfWeek ? -1 : (ahead < -kHalfWeek ? 1 : 0);
  return NormaliseGpsTime({reference.week + carry, secondsOfWeek});
}

int NormalizeGpsWeekSeconds(int seconds, int reference) {
  const std::int64_t lowest = std::int64_t{reference} - kSecondsPerWeek / 2;
  const std::int64_t above = (seconds - lowest) % kSecondsPerWeek;
  return static_cast<int>(lowest + (above < 0 ? above + kSecondsPerWeek : above));
}

}  // namespace plotvista
