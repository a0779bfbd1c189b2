#include "base/gps_calendar.h"

#include <chrono>

namespace plotvista {
namespace {

namespace chrono = std::chrono;

constexpr chrono::sys_seconds kGpsEpoch{chrono::seconds(kGpsEpochInUnixTime)};

chrono::sys_days ToDays(int year, int month, int day) { return chrono::year(year) / month / day; }

}  // namespace

std::int64_t ToGpsSeconds(const CalendarTime& time) {
  const auto timeOfDay = chrono::hours(time.hour) + chrono::minutes(time.minute) + chrono::seconds(time.second);
  return (ToDays(time.year, time.month, time.day) + timeOfDay - kGpsEpoch).count();
}

CalendarTime ToCalendarTime(std::int64_t gpsSeconds) {
  const chrono::sys_seconds moment = kGpsEpoch + chrono::seconds(gpsSeconds);
  const chrono::sys_days midnight = chrono::floor<chrono::days>(moment);
  const chrono::year_month_day date(midnight);
  const chrono::hh_mm_ss timeOfDay(moment - midnight);
  return {.year = static_cast<int>(date.year()),
          .month = static_cast<int>(static_cast<unsigned>(date.month())),
          .day = static_cast<int>(static_cast<unsigned>(date.day())),
          .hour = static_cast<int>(timeOfDay.hours().count()),
          .minute = static_cast<int>(timeOfDay.minutes().count()),
          .second = static_cast<int>(timeOfDay.seconds().count())};
}

int DaysInMonth(int year, int month) {
  return static_cast<int>(static_cast<unsigned>((chrono::year(year) / month / chrono::last).day()));
}

int DayOfYear(const CalendarTime& time) {
  return static_cast<int>((ToDays(time.year, time.month, time.day) - ToDays(time.year, 1, 1)).count()) + 1;
}

}  // namespace plotvista
