#pragma once

#include <array>

#include "engine/common/records/dynamics_model.h"

namespace plotvista::engine {

/// What the position filter expects of one kind of motion: sigmas in m/s and m/s^2.
struct KfpDynamics {
  float horizontalVelocity = 0;
  float verticalVelocity = 0;
  float horizontalAcceleration = 0;
  float verticalAcceleration = 0;
};

/// Indexed by the numbers of `DynamicsModel`, and one more.
class KfpDynamicsTable {
 public:
  static constexpr int kModelCount = 9;
  static constexpr int kAdaptive = static_cast<int>(DynamicsModel::Adaptive);

  const KfpDynamics& operator[](int model) const { return rows_[model]; }

  /// The adaptive model takes the figures of `model`, if that is one of those before it.
  void SetAdaptive(int model) {
    if (model >= 0 && model < kAdaptive) rows_[kAdaptive] = rows_[model];
  }

 private:
  std::array<KfpDynamics, kModelCount> rows_ = {{
      {0, 0, 0, 0},                // static
      {0.1f, 0.02f, 0.1f, 0.02f},  // quasi-static
      {1.5f, 0.5f, 0.75f, 0.5f},   // walking
      {20, 1, 1, 0.4f},            // ship
      {40, 2, 5, 1},               // automobile
      {400, 60, 20, 10},           // aircraft
      {3000, 3000, 100, 100},      // unlimited
      {3000, 3000, 100, 100},      // adaptive
      {80, 2, 20, 1},              // an automobile with twice the speed and four times the acceleration
  }};
};

}  // namespace plotvista::engine
