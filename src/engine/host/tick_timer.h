#pragma once

#include "platform/time/clock.h"

namespace plotvista::engine {

/// A stopwatch for the log's timing lines, running from its construction. No solution depends on it.
class TickTimer {
 public:
  explicit TickTimer(const Clock& clock) : clock_(clock), start_(clock.Now()) {}

  /// The log's "ticks" are milliseconds.
  double Ticks() const { return std::chrono::duration<double, std::milli>(clock_.Now() - start_).count(); }

 private:
  const Clock& clock_;
  Duration start_;
};

}  // namespace plotvista::engine
