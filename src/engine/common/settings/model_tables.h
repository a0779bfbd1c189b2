#pragma once

#include <array>
#include <string_view>

#include "engine/common/records/dynamics_model.h"

namespace plotvista::engine {

/// The RTK filter's process noise for one kind of motion.
struct KinematicModel {
  bool hasVelocity = false;       ///< The filter has velocity states.
  double horizontalVelocity = 0;  ///< Sigma, m/s.
  double verticalVelocity = 0;
  double horizontalAcceleration = 0;  ///< Sigma, m/s^2.
  double verticalAcceleration = 0;

  bool operator==(const KinematicModel&) const = default;
};

class KinematicTable {
 public:
  const KinematicModel& operator[](DynamicsModel model) const { return rows_[static_cast<int>(model)]; }

  /// The adaptive model takes the figures of `model`.
  void SetAdaptive(DynamicsModel model) { rows_[static_cast<int>(DynamicsModel::Adaptive)] = (*this)[model]; }

  /// Overwrites the rows, in order, as far as the text of a "kintable.par" has numbers.
  void ReadKinematicTable(std::string_view text);

 private:
  std::array<KinematicModel, kDynamicsModelCount> rows_ = {{
      {false, 0, 0, 0, 0},            // static
      {false, 0.1, 0.02, 0.1, 0.02},  // quasi-static
      {true, 2, 0.5, 1, 0.5},         // walking
      {true, 20, 1, 1, 0.5},          // ship
      {true, 50, 3, 10, 1},           // automobile
      {true, 1000, 1000, 100, 100},   // aircraft
      {true, 1000, 1000, 100, 100},   // unlimited
      {true, 1000, 1000, 100, 100},   // adaptive
  }};
};

/// The RTK filter's process noise for one kind of receiver clock.
struct ClockModel {
  bool hasVelocity = false;  ///< The filter has a clock-velocity state.
  double velocity = 0;       ///< Sigma, m/s.
  double acceleration = 0;   ///< Sigma, m/s^2.

  bool operator==(const ClockModel&) const = default;
};

class ClockTable {
 public:
  static constexpr int kModelCount = 5;

  const ClockModel& operator[](int model) const { return rows_[model]; }

  /// Overwrites the rows, in order, as far as the text of a "clctable.par" has numbers.
  void ReadClockTable(std::string_view text);

 private:
  std::array<ClockModel, kModelCount> rows_ = {{
      {false, 10, 0},     // unpredicted
      {true, 10, 0.01},   // stable, unadjusted
      {false, 10, 0.01},  // stable, adjusted
      {true, 2000, 0.5},  // typical, unadjusted
      {false, 100, 0.5},  // typical
  }};
};

}  // namespace plotvista::engine
