#pragma once

#include <cstdint>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/filter/core/dynamics.h"
#include "engine/filter/core/measurement_update.h"
#include "engine/filter/core/state.h"

namespace plotvista::engine {

/// How a step of the filter ended. After anything but `Done` it holds no position.
enum class KfpStatus {
  NotInitialised,
  Done,
  GapTooLong,      ///< More than 60 s between two epochs.
  CoastedTooLong,  ///< More than 60 s without an accepted measurement.
  JumpTooLarge,    ///< A correction of more than 12 km/s.
  CodeSingular,
  CarrierSingular,
  CodeRejectedTooLong,  ///< The guard has refused whole sets for more than 10 s.
  CarrierRejectedTooLong,
};

/// The mathematics of the position filter, which knows nothing of satellites. The changes of the carrier ranges measure
/// the displacement since the last epoch to millimetres; that moves the position and gives the velocity. The codes then
/// correct the position, which so averages them over minutes however the receiver moves.
///
/// The clock elements only absorb what the measurements share, and are no estimate of the receiver's clock.
///
/// An epoch is `BeginEpoch`, `Project`, the measurements, `Update`.
class KfpCore {
 public:
  static constexpr double kInitialSigma = 1000;  ///< m, of each element of the position

  explicit KfpCore(EngineLog log = {}) : log_(log) {}

  void Init(const Vector3& position, const KfpDynamics& dynamics);
  void ResetFilter() { state_.reset(); }
  /// The position may be off by this many metres more. It keeps its motion.
  void Loosen(double sigma);

  void BeginEpoch();
  /// Carries the position forward to `time`. The first epoch after `Init` only sets the time.
  KfpStatus Project(WeekMs time, const KfpDynamics& dynamics);
  /// The innovations are formed at the projected position. False when the set is full.
  bool AddCarrier(const KfpMeasurement& measurement) { return carriers_.push_back(measurement); }
  bool AddCode(const KfpMeasurement& measurement) { return codes_.push_back(measurement); }
  KfpStatus Update();

  bool HasPosition() const { return state_.has_value(); }
  /// These need a position.
  const KfpEstimate& Position() const { return state_->position; }
  const KfpEstimate& Velocity() const { return state_->velocity; }
  std::uint32_t IntervalMs() const { return state_->intervalMs; }
  /// Over the last interval, as the carriers have measured it; null when they have not.
  const KfpEstimate* Displacement() const {
    const bool measured = moved_ && std::ssize(carriers_) >= kFewestForPosition;
    return state_ && measured ? &state_->displacement : nullptr;
  }

  /// Columns north, east and up, on the geocentric horizon.
  const Matrix3& LocalAxes() const { return axes_; }
  /// After `Update`: the codes that the guard let through, with their post-fit residuals.
  const KfpMeasurementSet& Codes() const { return codes_; }

 private:
  struct State {
    KfpEstimate position;
    KfpEstimate velocity;
    KfpEstimate displacement;
    KfpVector projected{};  ///< The position before the epoch's measurements.
    std::optional<WeekMs> time;
    std::uint32_t intervalMs = 0;
    std::uint32_t coastMs = 0;
    std::uint32_t codeRejectedMs = 0;
    std::uint32_t carrierRejectedMs = 0;

    float IntervalSeconds() const { return static_cast<float>(intervalMs * 0.001); }
  };

  /// What tells the code update from the carrier update.
  struct UpdateKind {
    KfpEstimate State::*estimate;
    std::uint32_t State::*rejectedMs;
    KfpStatus singular;
    KfpStatus rejectedTooLong;
  };

  KfpStatus Fail(KfpStatus reason);
  void UpdateLocalFrame();
  KfpMatrix LocalToEcef(double horizontal, double vertical, double clock) const;
  void PredictDisplacement(const KfpDynamics& dynamics);
  KfpStatus CarrierUpdate();
  KfpStatus CodeUpdate();
  std::optional<KfpVector> CorrectDisplacement(const CommonOffset& offset);
  KfpStatus Absorb(KfpMeasurementSet& set, const UpdateKind& kind);
  void LogCovariance(const char* title) const;

  EngineLog log_;
  std::optional<State> state_;
  Matrix3 axes_ = Matrix3::Identity();

  // Of the current epoch.
  KfpMeasurementSet carriers_;
  KfpMeasurementSet codes_;
  bool moved_ = false;
  /// What has moved the position since the ranges of the next set's innovations were computed.
  KfpVector correction_{};
};

}  // namespace plotvista::engine
