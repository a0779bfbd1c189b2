#include "engine/filter/core/kfp_core.h"

#include <algorithm>
#include <cmath>

#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/double_vector.h"

namespace plotvista::engine {
namespace {

constexpr double kInitialClockDriftSigma = 100;  // m/s
constexpr std::uint32_t kMaxGapMs = 60000;
constexpr std::uint32_t kMaxCoastMs = 60000;
constexpr std::uint32_t kMaxRejectedMs = 10000;
constexpr double kMaxCorrectionRate = 12000;  // m/s
// What the carriers share is the clock and most of a climb. Their spread shows a quarter of that or more, and nothing
// of what is lost in their noise.
constexpr double kClimbOverSpread = 4;
constexpr double kUnseenClimb = 0.05;  // m

/// How one direction's displacement follows from the last velocity, as a first-order Markov process.
struct AxisModel {
  double transition;
  double noise;  // m^2
};

AxisModel ModelAxis(double velocitySigma, double accelerationSigma, double dt) {
  constexpr double kSlowVelocity = 10;  // m/s; what is slower may change its course within any epoch
  constexpr double kIntervalMargin = 0.2;
  constexpr float kMaxNoise = 100000;
  const double correlationTime = velocitySigma < kSlowVelocity ? dt : 2 * velocitySigma / accelerationSigma;
  const double transition = std::exp(-dt / correlationTime);
  const double noise = (1 - Square(transition)) * Square((kIntervalMargin + dt) * velocitySigma);
  return {transition, std::min(static_cast<float>(noise), kMaxNoise)};
}

}  // namespace

void KfpCore::Init(const Vector3& position, const KfpDynamics& dynamics) {
  constexpr double kVariance = Square(kInitialSigma);
  state_.emplace();
  state_->projected = WithClock(position, 0);
  state_->position = {state_->projected, WithClock(Matrix3::Identity() * kVariance, kVariance)};
  LogCovariance("Init");
  LogCovariance("Recalc");
  UpdateLocalFrame();
  state_->velocity.covariance = LocalToEcef(Square(dynamics.horizontalVelocity), Square(dynamics.verticalVelocity),
                                            Square(kInitialClockDriftSigma));
}

void KfpCore::Loosen(double sigma) {
  if (state_) Add(state_->position.covariance, WithClock(Matrix3::Identity() * Square(sigma), 0));
}

void KfpCore::BeginEpoch() {
  carriers_.clear();
  codes_.clear();
  moved_ = false;
  correction_ = {};
}

KfpStatus KfpCore::Project(WeekMs time, const KfpDynamics& dynamics) {
  log_.Print("\nKFP: Project %u\n", time);
  if (!state_) return KfpStatus::NotInitialised;

  if (state_->time) {
    state_->intervalMs = ElapsedMs(*state_->time, time);
    if (state_->intervalMs == 0) return KfpStatus::Done;
    if (state_->intervalMs > kMaxGapMs) return Fail(KfpStatus::GapTooLong);
    state_->coastMs += state_->intervalMs;
    if (state_->coastMs > kMaxCoastMs) return Fail(KfpStatus::CoastedTooLong);
    PredictDisplacement(dynamics);
  } else {
    log_.Print("KFP: First epoch = do not project\n");
  }
  state_->time = time;
  log_.Print("KFP: Project ok\n");
  return KfpStatus::Done;
}

KfpStatus KfpCore::Update() {
  if (!state_) return KfpStatus::NotInitialised;
  if (const KfpStatus status = CarrierUpdate(); status != KfpStatus::Done) return Fail(status);
  Add(state_->position.covariance, state_->displacement.covariance);
  if (const KfpStatus status = CodeUpdate(); status != KfpStatus::Done) return Fail(status);
  // Even measurements that are all rejected move the clock, and an absurd one overflows what follows.
  if (!std::isfinite(Dot(state_->position.value, state_->position.value))) return Fail(KfpStatus::JumpTooLarge);

  if (moved_) {
    const double rate = 1.0 / state_->IntervalSeconds();
    state_->velocity = {Scaled(state_->displacement.value, rate), Scaled(state_->displacement.covariance, rate * rate)};
  }
  return KfpStatus::Done;
}

KfpStatus KfpCore::Fail(KfpStatus reason) {
  ResetFilter();
  return reason;
}

void KfpCore::UpdateLocalFrame() {
  const Vector3 position = SpatialPart(state_->position.value);
  const double fromAxis = std::hypot(position.x, position.y);
  const double radius = Norm(position);
  const double cosLon = fromAxis > 0 ? position.x / fromAxis : 1;
  const double sinLon = fromAxis > 0 ? position.y / fromAxis : 0;
  const double sinLat = radius > 0 ? position.z / radius : 1;
  const double cosLat = radius > 0 ? fromAxis / radius : 0;
  axes_ = Matrix3::FromColumns({-sinLat * cosLon, -sinLat * sinLon, cosLat}, {-sinLon, cosLon, 0},
                               {cosLat * cosLon, cosLat * sinLon, sinLat});
}

/// The matrix that is diagonal in the local frame.
KfpMatrix KfpCore::LocalToEcef(double horizontal, double vertical, double clock) const {
  return WithClock(TransformCovariance(axes_, Matrix3::FromDiagonal({horizontal, horizontal, vertical})), clock);
}

void KfpCore::PredictDisplacement(const KfpDynamics& dynamics) {
  UpdateLocalFrame();
  const double dt = state_->IntervalSeconds();
  const AxisModel horizontal = ModelAxis(dynamics.horizontalVelocity, dynamics.horizontalAcceleration, dt);
  const AxisModel vertical = ModelAxis(dynamics.verticalVelocity, dynamics.verticalAcceleration, dt);
  const KfpMatrix transition = LocalToEcef(horizontal.transition, vertical.transition, 1);

  KfpEstimate& displacement = state_->displacement;
  displacement.value = Product(transition, Scaled(state_->velocity.value, dt));
  displacement.covariance = TransformCovariance(transition, Scaled(state_->velocity.covariance, dt * dt));
  Add(displacement.covariance, LocalToEcef(horizontal.noise, vertical.noise, 0));
  moved_ = true;

  // The last epoch's carrier ranges were reduced at its projected position, and enter the change with a minus sign.
  correction_ = state_->projected;
  AddScaled(correction_, -1, state_->position.value);
  AddScaled(state_->position.value, 1, displacement.value);
  state_->projected = state_->position.value;
}

KfpStatus KfpCore::CarrierUpdate() {
  static constexpr UpdateKind kCarrier{&State::displacement, &State::carrierRejectedMs, KfpStatus::CarrierSingular,
                                       KfpStatus::CarrierRejectedTooLong};
  if (moved_ && !carriers_.empty()) {
    if (const KfpStatus status = Absorb(carriers_, kCarrier); status != KfpStatus::Done) return status;
    AddScaled(state_->position.value, 1, correction_);
  } else {
    correction_ = {};
  }

  const WeekMs time = state_->time.value_or(0);
  if (moved_) {
    const KfpVector& step = state_->displacement.value;
    log_.Print("XVD3: %u %.5f %.5f %.5f \n", time, step[0], step[1], step[2]);
  } else {
    log_.Print("XVD3: %u 0.0 0.0 0.0 (NOT VALID)\n", time);
  }
  return KfpStatus::Done;
}

KfpStatus KfpCore::CodeUpdate() {
  static constexpr UpdateKind kCode{&State::position, &State::codeRejectedMs, KfpStatus::CodeSingular,
                                    KfpStatus::CodeRejectedTooLong};
  return codes_.empty() ? KfpStatus::Done : Absorb(codes_, kCode);
}

/// By the carriers, of which `offset` has been taken out.
std::optional<KfpVector> KfpCore::CorrectDisplacement(const CommonOffset& offset) {
  KfpMatrix& covariance = state_->displacement.covariance;
  KfpMatrix loose = covariance;
  loose[kKfpClock][kKfpClock] += Square(kClimbOverSpread) * offset.variance + Square(kUnseenClimb);
  const std::optional<KfpVector> correction = GuardedUpdate(carriers_, loose, log_);
  // The errors of successive changes cancel, so their covariances add up as if the spread told the whole doubt.
  return ReduceCovariance(carriers_, covariance) ? correction : std::nullopt;
}

KfpStatus KfpCore::Absorb(KfpMeasurementSet& set, const UpdateKind& kind) {
  KfpEstimate& estimate = (*state_).*kind.estimate;
  std::uint32_t& rejectedMs = (*state_).*kind.rejectedMs;

  SubtractStateChange(set, correction_);
  const CommonOffset offset = EstimateCommonOffset(set);
  estimate.value[kKfpClock] += offset.mean;
  estimate.covariance[kKfpClock][kKfpClock] += offset.variance;

  const std::optional<KfpVector> correction =
      &set == &carriers_ ? CorrectDisplacement(offset) : GuardedUpdate(set, estimate.covariance, log_);
  if (!correction) return kind.singular;
  correction_ = *correction;
  if (set.empty()) {
    rejectedMs += state_->intervalMs;
    return rejectedMs > kMaxRejectedMs ? kind.rejectedTooLong : KfpStatus::Done;
  }

  const double limit = kMaxCorrectionRate * (state_->intervalMs > 0 ? state_->IntervalSeconds() : 1);
  if (!(Dot(correction_, correction_) <= Square(limit))) return KfpStatus::JumpTooLarge;
  AddScaled(estimate.value, 1, correction_);
  state_->coastMs = rejectedMs = 0;
  return KfpStatus::Done;
}

void KfpCore::LogCovariance(const char* title) const {
  log_.Print("\n%s P============\n", title);
  for (int i = 0; i < kKfpStates; ++i) {
    const KfpVector& row = state_->position.covariance[i];
    log_.Print("P[%d] =  %.4f  %.4f  %.4f  %.4f \n", i, row[0], row[1], row[2], row[3]);
  }
}

}  // namespace plotvista::engine
