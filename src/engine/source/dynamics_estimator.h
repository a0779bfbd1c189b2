#pragma once

#include <array>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/numeric/lsm_solver.h"
#include "engine/common/records/dynamics_model.h"
#include "engine/common/records/rover_raw_epoch.h"

namespace plotvista::engine {

/// Tells how the rover moves from the change of its GPS carrier phases between epochs: the fastest class of motion seen
/// within the last ten seconds. The classes are distances per epoch, or in about a second where epochs are shorter.
class DynamicsEstimator {
 public:
  static constexpr DynamicsModel kInitialModel = DynamicsModel::Walking;

  explicit DynamicsEstimator(EngineLog log = {}) : log_(log) { sinceSeen_.fill(kWindowSeconds); }

  /// Gives the displacement since the previous epoch, in metres. Nothing, with the model unchanged, after a gap of more
  /// than 30 s, without a receiver position, and when too few satellites have kept their lock and their ephemeris.
  std::optional<Vector3> Update(const RoverRawEpoch& epoch);

  /// Quasi-static, walking, automobile or aircraft.
  DynamicsModel Model() const { return model_; }

 private:
  static constexpr double kWindowSeconds = 10;
  static constexpr int kClassCount = 7;
  static constexpr int kMaxCarriers = 12;

  struct Carrier {
    SvNumber number;
    double phase = 0;
    bool questionable = false;  ///< It may jump by half a cycle when that ends.
    SatelliteState state;
  };

  void StoreEpoch(const RoverRawEpoch& epoch);
  const Carrier* FindContinuous(const RoverSatMeasurement& satellite) const;
  std::optional<LsmSolver::Fit> FitDisplacement(const RoverRawEpoch& epoch) const;
  void SmoothVelocity(const Vector3& velocity, double interval);
  void Classify(int seen, double interval);

  EngineLog log_;
  GpsTime previousTime_;
  BoundedVector<Carrier, kMaxCarriers> previous_;
  Vector3 velocity_;                           ///< m/s, smoothed.
  Vector3 recentMotion_;                       ///< In about the last second, or since the previous epoch.
  std::array<double, kClassCount> sinceSeen_;  ///< Seconds, for each class.
  DynamicsModel model_ = kInitialModel;
};

}  // namespace plotvista::engine
