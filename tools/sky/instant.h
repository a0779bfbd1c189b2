#pragma once

#include <chrono>

#include "base/gps_calendar.h"

namespace plotvista::sky {

struct GpsTimeScale {};
using Millis = std::chrono::milliseconds;

/// A moment of GPS time, counted from 1980-01-06. It is a whole number so that weeks and epochs compare exactly;
/// finer differences, such as a signal's travel time, are passed beside it as seconds.
using Instant = std::chrono::time_point<GpsTimeScale, Millis>;

constexpr Instant AtWeek(int week, Millis intoWeek = {}) { return Instant(std::chrono::weeks(week) + intoWeek); }
constexpr int WeekOf(Instant time) { return static_cast<int>(time.time_since_epoch().count() / kMillisecondsPerWeek); }
constexpr int MillisecondsOfWeek(Instant time) {
  return static_cast<int>(time.time_since_epoch().count() % kMillisecondsPerWeek);
}
constexpr double SecondsOfWeek(Instant time) { return MillisecondsOfWeek(time) / 1000.0; }
constexpr double InSeconds(Millis duration) { return static_cast<double>(duration.count()) / 1000; }

/// These read and give a calendar that runs on GPS time, as RINEX files do.
Instant FromGpsCalendar(const CalendarTime& time);
CalendarTime ToGpsCalendar(Instant time);

/// GPS time minus UTC, from the leap seconds announced up to 2017 (IERS Bulletin C).
std::chrono::seconds LeapSecondsAt(Instant time);
Instant FromUtc(const CalendarTime& utc);

}  // namespace plotvista::sky
