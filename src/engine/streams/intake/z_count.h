#pragma once

#include <cmath>

#include "engine/common/numeric/gps_time.h"

namespace plotvista::engine {

inline constexpr int kSecondsPerHour = 3600;

/// The start of the hour in which `seconds` lies.
inline double StartOfHour(double seconds) { return std::floor(seconds / kSecondsPerHour) * kSecondsPerHour; }

/// RTCM 2.3 tells only the seconds within the hour: this is the time that has them and lies within half an hour of the
/// rover's.
inline GpsTime ResolveHour(GpsTime rover, double secondsOfHour) {
  double seconds = StartOfHour(rover.seconds) + secondsOfHour;
  const double ahead = std::trunc(seconds - rover.seconds);
  if (ahead > kSecondsPerHour / 2) seconds -= kSecondsPerHour;
  if (ahead < -kSecondsPerHour / 2) seconds += kSecondsPerHour;
  return ResolveWeek(rover, ToSeconds(ToWeekMs(seconds)));
}

}  // namespace plotvista::engine
