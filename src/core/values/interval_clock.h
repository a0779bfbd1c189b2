#pragma once

#include <optional>

#include "platform/time/week_time.h"

namespace plotvista {

/// Picks one position in each logging interval: that at a multiple of it in the GPS week. Positions may come more
/// seldom than each second, with a slow base or in bad reception, so the first one after a missed multiple stands in.
class IntervalClock {
 public:
  /// For each position, with its time in whole seconds. The interval is at least one.
  bool IsDue(WeekTime second, int interval);

 private:
  std::optional<WeekTime> last_;
};

}  // namespace plotvista
