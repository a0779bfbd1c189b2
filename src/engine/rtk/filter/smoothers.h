#pragma once

#include <algorithm>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

/// An exponential average that starts from 0.
class ExpSmoother {
 public:
  ExpSmoother(EngineLog log, int epochs) : log_(log) {
    SetInterval(epochs);
    Reset();
  }

  /// The gain becomes 1 / epochs; less than 1 counts as 1.
  void SetInterval(int epochs) { gain_ = 1.0F / static_cast<float>(std::max(epochs, 1)); }
  void Reset();
  /// Returns the new average.
  double smoothValue(double sample) { return value_ += (sample - value_) * gain_; }

  double Value() const { return value_; }

 private:
  EngineLog log_;
  double gain_ = 1;
  double value_ = 0;
};

/// Flying RTK: smooths the step from the float baseline towards the likely integer solutions, in metres.
class ContrastRatioFilter {
 public:
  void Reset() { *this = {}; }
  /// Lets the estimate fade over `seconds`.
  void Propagate(double seconds);
  /// Only an epoch's first input counts.
  void Update(Vector3 input, std::optional<WeekMs> time);
  /// For an epoch whose search gave no input.
  void FeedZero(std::optional<WeekMs> time) { Update({}, time); }

  const Vector3& Smoothed() const { return smoothed_; }
  const Vector3& LastInput() const { return lastInput_; }

 private:
  Vector3 smoothed_;
  Vector3 lastInput_;
  double variance_ = 0;
  std::optional<WeekMs> time_;
};

}  // namespace plotvista::engine
