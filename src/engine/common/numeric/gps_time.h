#pragma once

#include <cmath>
#include <cstdint>

#include "base/gps_calendar.h"

namespace plotvista::engine {

inline constexpr int kSecondsPerHalfWeek = kSecondsPerWeek / 2;
inline constexpr int kMillisecondsPerHalfWeek = kMillisecondsPerWeek / 2;

/// The engine's time stamp. Nothing normalises it but `AddSeconds`.
struct GpsTime {
  int week = -1;       ///< Full week number; negative: no time.
  double seconds = 0;  ///< Of the week.

  constexpr bool IsValid() const { return week >= 0; }

  /// Carries into the week once, so it serves steps of up to a week. Exactly 604800 s stays in its week.
  constexpr GpsTime& AddSeconds(double step) {
    seconds += step;
    if (seconds < 0) {
      seconds += kSecondsPerWeek;
      --week;
    } else if (seconds > kSecondsPerWeek) {
      seconds -= kSecondsPerWeek;
      ++week;
    }
    return *this;
  }
  constexpr GpsTime Plus(double step) const { return GpsTime(*this).AddSeconds(step); }
  constexpr GpsTime Minus(double step) const { return Plus(-step); }

  /// In seconds.
  constexpr double operator-(GpsTime other) const {
    return static_cast<double>(week - other.week) * kSecondsPerWeek + (seconds - other.seconds);
  }
  constexpr bool Later(GpsTime other) const { return *this - other > 0; }
  constexpr bool Earlier(GpsTime other) const { return *this - other < 0; }
  /// The weeks decide when they differ.
  constexpr bool NotLater(GpsTime other) const {
    return week == other.week ? seconds <= other.seconds : week < other.week;
  }
  constexpr bool operator==(const GpsTime&) const = default;
};

/// The time with these seconds of week that lies within half a week of `reference`; week -1 without a reference.
constexpr GpsTime ResolveWeek(GpsTime reference, double seconds) {
  if (!reference.IsValid()) return {-1, seconds};
  const double ahead = seconds - reference.seconds;
  if (ahead > kSecondsPerHalfWeek) return {reference.week - 1, seconds};
  return {ahead < -kSecondsPerHalfWeek ? reference.week + 1 : reference.week, seconds};
}

/// A difference of two times of week, brought within half a week.
constexpr double FoldIntoHalfWeek(double seconds) {
  if (seconds > kSecondsPerHalfWeek) return seconds - kSecondsPerWeek;
  return seconds < -kSecondsPerHalfWeek ? seconds + kSecondsPerWeek : seconds;
}

/// Milliseconds of the GPS week.
using WeekMs = std::uint32_t;

/// Rover and base times are compared for equality, so both must come from this one expression.
constexpr double ToSeconds(WeekMs time) { return time * 0.001; }

/// Rounded, and brought into the week.
inline WeekMs ToWeekMs(double seconds) {
  const long long rest = std::llround(seconds * 1000) % kMillisecondsPerWeek;
  return static_cast<WeekMs>(rest < 0 ? rest + kMillisecondsPerWeek : rest);
}

/// A configured duration, cut to whole milliseconds. It may be of any size, so it stays a double.
inline double WholeMs(double seconds) { return std::trunc(seconds * 1000); }

/// Whether the time is a multiple of a period, cut to whole milliseconds. Always, for less than one of them.
inline bool IsOnPeriod(WeekMs time, double seconds) {
  const double period = WholeMs(seconds);
  return period < 1 || std::fmod(time, period) == 0;
}

/// The time from `earlier` forward to `later`, across the end of the week if need be: within [0, one week).
constexpr std::uint32_t ElapsedMs(WeekMs earlier, WeekMs later) {
  const std::int64_t rest = (std::int64_t{later} - earlier) % kMillisecondsPerWeek;
  return static_cast<std::uint32_t>(rest < 0 ? rest + kMillisecondsPerWeek : rest);
}

/// `a - b`, within half a week either way.
constexpr std::int32_t DifferenceMs(WeekMs a, WeekMs b) {
  const auto forward = static_cast<std::int32_t>(ElapsedMs(b, a));
  return forward > kMillisecondsPerHalfWeek ? forward - kMillisecondsPerWeek : forward;
}

}  // namespace plotvista::engine
