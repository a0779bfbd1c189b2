#pragma once

#include <cmath>

#include "engine/common/numeric/gps_time.h"

namespace plotvista::engine {

/// A difference of two times of day, brought within half a day.
constexpr double FoldIntoHalfDay(double seconds) {
  if (seconds > kSecondsPerDay / 2) return seconds - kSecondsPerDay;
  return seconds < -kSecondsPerDay / 2 ? seconds + kSecondsPerDay : seconds;
}

/// The time with these seconds of day that lies within half a day of `reference`.
inline GpsTime ResolveDay(GpsTime reference, double secondsOfDay) {
  return reference.Plus(FoldIntoHalfDay(secondsOfDay - std::fmod(reference.seconds, kSecondsPerDay)));
}

}  // namespace plotvista::engine
