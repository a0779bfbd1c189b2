#include "engine/common/settings/shared_settings.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/angles.h"
#include "engine/common/records/dynamics_model.h"

namespace plotvista::engine {
namespace {

constexpr WeekMs kLongestWaitMs = 3600000;
constexpr double kSmallestKnownPointSigma = 0.001;
constexpr double kShortestArrow = 0.05;
constexpr double kFixingConfidencePercent = 95;
constexpr int kNeverFix = 0;
constexpr int kNormalReliability = 2;

/// True when the field had another value.
template <typename T>
bool Update(T& field, T value) {
  return std::exchange(field, value) != value;
}

struct DegreesAndMinutes {
  explicit DegreesAndMinutes(double radians) { minutes = 60 * std::modf(std::abs(ToDegrees(radians)), &degrees); }

  double degrees = 0;
  double minutes = 0;
};

void LogKnownPoint(EngineLog log, const KnownPoint& point) {
  const DegreesAndMinutes latitude(point.latitude);
  const DegreesAndMinutes longitude(point.longitude);
  log.Print("PP: set Kpi (%02.0f%011.8f,%c,%02.0f%011.8f,%c,%.3f) (%.4f %.4f %.4f)\n", latitude.degrees,
            latitude.minutes, point.latitude < 0 ? 'S' : 'N', longitude.degrees, longitude.minutes,
            point.longitude < 0 ? 'W' : 'E', point.height, point.sigma.x, point.sigma.y, point.sigma.z);
}

}  // namespace

bool IsTimeMarkReached(WeekMs mark, WeekMs now) {
  return now < mark ? mark - now > kLongestWaitMs : now - mark < kMillisecondsPerWeek - kLongestWaitMs;
}

void EngineSharedSettings::SetDynamic(int model) {
  const std::lock_guard lock(mutex_);
  log_.Print("PP: set dynamic: %d\n", model);
  if (ToDynamicsModel(model)) {
    controls_.kinematicsModel = model;
    modelMark_ = roverTime_;
  }
  if (ModelIsStationary()) return;
  log_.Print("PP: disable kpi due to kinematic (%d)\n", controls_.kinematicsModel);
  knownPoint_.reset();
  knownPointTouched_ = true;
}

void EngineSharedSettings::SetKpi(KnownPoint point) {
  const std::lock_guard lock(mutex_);
  if (!ModelIsStationary()) {
    log_.Print("PP: Will not set Kpi due to kinematic dynamic setting (%d)\n", controls_.kinematicsModel);
    return;
  }
  LogKnownPoint(log_, point);
  for (int axis = 0; axis < 3; ++axis) point.sigma[axis] = std::max(point.sigma[axis], kSmallestKnownPointSigma);
  knownPoint_ = point;
  knownPointTouched_ = true;
  resetRequested_ = true;
  resetMark_ = roverTime_;
}

void EngineSharedSettings::SetBar(double length, double sigma, int maxElevationDegrees) {
  const std::lock_guard lock(mutex_);
  log_.Print("PP: SetBar: %.4f sigma: %.4f elev: %d\n", length, sigma, maxElevationDegrees);
  if (length > kShortestArrow) {
    arrow_ = {.length = length, .lengthSigma = sigma, .maxElevation = maxElevationDegrees};
    arrowChange_ = {.on = true, .mark = roverTime_};
  } else {
    log_.Print("PP: Reject arrow setting, too small baseline\n");
  }
}

void EngineSharedSettings::SetBarOff() {
  const std::lock_guard lock(mutex_);
  log_.Print("PP: SetBar: Off\n");
  arrowChange_ = ArrowChange{};
}

void EngineSharedSettings::SetAfp(double confidencePercent) {
  const std::lock_guard lock(mutex_);
  log_.Print("PP: SetAfp: %.1f\n", confidencePercent);
  fixingReliability_ = confidencePercent < kFixingConfidencePercent ? kNeverFix : kNormalReliability;
}

void EngineSharedSettings::SetPem(int elevationMaskDegrees) {
  const std::lock_guard lock(mutex_);
  log_.Print("PP: SetPem: %d\n", elevationMaskDegrees);
  controls_.elevationMask = std::clamp(elevationMaskDegrees, 0, 90);
}

void EngineSharedSettings::RequestReset() {
  const std::lock_guard lock(mutex_);
  resetRequested_ = true;
  resetMark_ = roverTime_;
}

void EngineSharedSettings::PushToShared(const RtkWorkingSettings& working) {
  const std::lock_guard lock(mutex_);
  const MainSettings& main = working.main;
  controls_ = {.kinematicsModel = main.kinematicsModel, .snrMask = main.snrMask, .elevationMask = main.elevationMask};
  fixingReliability_ = main.fixingReliability;
  flyingRtk_ = main.flyingRtk;
  useSbas_ = main.useSbas;
}

bool EngineSharedSettings::PullFromShared(RtkWorkingSettings& working, WeekMs now) {
  const std::lock_guard lock(mutex_);
  MainSettings& main = working.main;
  bool changed = IsDue(modelMark_, now) && Update(main.kinematicsModel, controls_.kinematicsModel);
  changed |= Update(main.snrMask, controls_.snrMask);
  changed |= Update(main.elevationMask, controls_.elevationMask);
  changed |= Update(main.fixingReliability, fixingReliability_);
  changed |= Update(main.flyingRtk, flyingRtk_);
  changed |= Update(main.useSbas, useSbas_);
  changed |= PullArrow(working, now);
  return changed;
}

std::optional<RequestedReset> EngineSharedSettings::TakeReset(WeekMs now) {
  const std::lock_guard lock(mutex_);
  if (!resetRequested_ || !IsDue(resetMark_, now)) return std::nullopt;
  resetRequested_ = false;
  if (!knownPoint_) return RequestedReset{.clearKnownPoint = knownPointTouched_};
  return RequestedReset{.type = ResetType::WholeFilter, .knownPoint = std::exchange(knownPoint_, std::nullopt)};
}

FilterControls EngineSharedSettings::Controls() const {
  const std::lock_guard lock(mutex_);
  return controls_;
}

void EngineSharedSettings::SetRoverTime(double seconds) {
  const std::lock_guard lock(mutex_);
  roverTime_ = ToWeekMs(seconds);
}

bool EngineSharedSettings::ModelIsStationary() const {
  const std::optional<DynamicsModel> model = ToDynamicsModel(controls_.kinematicsModel);
  return model && IsStationary(*model);
}

bool EngineSharedSettings::PullArrow(RtkWorkingSettings& working, WeekMs now) {
  if (!arrowChange_ || !IsDue(arrowChange_->mark, now)) return false;
  bool changed = Update(working.main.arrowOperation, arrowChange_->on);
  arrowChange_.reset();
  if (arrow_) {
    changed |= Update(working.arrow.length, arrow_->length);
    changed |= Update(working.arrow.lengthSigma, arrow_->lengthSigma);
    changed |= Update(working.arrow.maxElevation, arrow_->maxElevation);
  }
  return changed;
}

}  // namespace plotvista::engine
