#include "core/values/interval_clock.h"

#include <cmath>

namespace plotvista {

bool IntervalClock::Take(WeekTime second, int interval) {
  double step = last_ ? second - *last_ : 1;
  if (step < 0) step = 1;  // the clock was set back
  last_ = second;
  return std::fmod(second.seconds, interval) < step;
}

}  // namespace plotvista
