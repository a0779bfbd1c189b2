#pragma once

#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/log/engine_log.h"
#include "engine/common/records/reset_type.h"
#include "engine/common/records/results.h"

namespace plotvista::engine {

/// Measures the distance between two antennas on one rigid body. A trial averages a minute of fixed solutions and ends
/// with a reset of the RTK filter, so that trials are independent; three that agree within 2 cm give the length.
class ArrowCalibrator {
 public:
  explicit ArrowCalibrator(EngineLog log = {}) : log_(log) { Reset(); }

  void Reset();
  /// Takes each RTK result.
  void Step(const RtkEpochResult& result);
  /// The reset that ends the trial, handed out once: after a minute of fixed solutions, or after half an hour.
  std::optional<ResetType> ResetRequest();

  /// Metres; nothing until calibrated.
  std::optional<double> Length() const { return length_; }

 private:
  struct Trial {
    WeekMs start = 0;
    WeekMs lastTime = 0;
    int lastEpochCounter = 0;
    int fixedMs = 0;
    int samples = 0;
    double mean = 0;
    double meanSquare = 0;
    bool resetRequested = false;

    void Add(const RtkEpochResult& result);
    int DurationMs() const;
  };

  void Evaluate(const Trial& trial);
  void Compare(double length);

  EngineLog log_;
  std::optional<Trial> trial_;
  BoundedVector<double, 3> passed_;
  std::optional<double> length_;
};

}  // namespace plotvista::engine
