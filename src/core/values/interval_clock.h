#pragma once

#include <optional>

#include "platform/time/week_time.h"

namespace plotvista {

/// Picks one position in each logging interval: that at a multiple of it in the GPS week. Positions may come more
/// seldom than each second, with a slow base or in bad reception, so the first one after a missed multiple stands in.
class IntervalClock {
 public:
  /// Whether to take the position of that time, in whole seconds. To be asked of each one; the interval is at least
  /// one.
  bool Take(WeekTime second, int interval);

 private:
  std::optional<WeekTime> last_;
};

}  // namespace plotvista
