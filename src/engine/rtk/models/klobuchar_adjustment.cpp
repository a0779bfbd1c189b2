#include "engine/rtk/models/klobuchar_adjustment.h"

#include <algorithm>
#include <cmath>

#include "engine/common/numeric/lsm_solver.h"

namespace plotvista::engine {
namespace {

// The adjusted vertical delay stays between these multiples of the broadcast one.
constexpr double kSmallestScale = 0.25;
constexpr double kLargestScale = 1.5;

// Values of `Extra::KlobucharMode`.
constexpr double kPlainModel = 1;
constexpr double kScaledModel = 2;

double tuningOr(const ExtraParams& extra, Extra parameter, double fallback) {
  return extra.IsSet(Extra::KlobucharMode) && extra[parameter] > 0 ? extra[parameter] : fallback;
}

/// A signal's ionospheric delay over that on GPS L1.
double delayFactor(const GlonassChannels& channels, SvIndex sv, Band band) {
  return Square(kL1Frequency / channels.Frequency(sv, band));
}

/// The ionosphere delays the code and advances the carrier. `delay` is metres on GPS L1.
template <typename Epoch>
void removeDelay(Epoch& epoch, SvIndex sv, const GlonassChannels& channels, double delay) {
  for (const Band band : kBands) {
    auto& signal = epoch.satellites[sv].signal[band];
    const double metres = delayFactor(channels, sv, band) * delay;
    if (epoch.sets.code[band].Test(sv)) signal.code -= metres;
    if (epoch.sets.carrier[band].Test(sv)) signal.carrier += metres * channels.CyclesPerMetre(sv, band);
  }
}

}  // namespace

double KlobCoefficientFilter::SmoothKlobCoefficient(double timeOfWeek, double sample, double noiseVariance,
                                                    double correlationTime) {
  constexpr double kLongestGap = 1800;
  const double interval = timeOfWeek - (lastTime_ > timeOfWeek ? lastTime_ - kSecondsPerWeek : lastTime_);
  lastTime_ = timeOfWeek;
  if (interval > kLongestGap) {
    value_ = sample;
    variance_ = noiseVariance;
  } else if (interval > 0) {
    variance_ += noiseVariance * Square(interval / correlationTime);
    const double gain = variance_ / (variance_ + noiseVariance);
    value_ += gain * (sample - value_);
    variance_ -= gain * variance_;
  }
  return value_;
}

/// One epoch's fit of a, b and c. It starts with the priors of a and b.
struct KlobAdjustmentState::KlobLsq {
  explicit KlobLsq(const ExtraParams& extra) {
    constexpr double kPriorSigma = 0.5;
    solver.AddObservation({1, 0, 0}, tuningOr(extra, Extra::KlobucharPrior, kPriorScale),
                          1 / tuningOr(extra, Extra::KlobucharPriorSigma, kPriorSigma));
    solver.AddObservation({0, 1, 0}, 0, 1 / kPriorSigma);
  }

  LsmSolver solver{3};
  int measurements = 0;
  double sigmaSum = 0;
};

KlobAdjustmentState::Path KlobAdjustmentState::Trace(const KlobucharParams& broadcast, const LocalFrame& frame,
                                                     WeekMs time, const Vector3& satellite) {
  const auto [azimuth, elevation] = computeAzimuthElevation(frame.rotation, frame.origin, satellite);
  const double vertical =
      KlobucharDelay(broadcast, ToSeconds(time), frame.position.latitude, frame.position.longitude, elevation, azimuth);
  return {elevation, vertical, KlobucharObliquity(elevation)};
}

void KlobAdjustmentState::KlobAdjustment(const KlobucharParams& broadcast, const LocalFrame& frame,
                                         const GlonassChannels& channels, const ExtraParams& extra, RoverEpoch& rover,
                                         ComponentScaleTable& scales) {
  constexpr double kSmallestElevation = 1e-9;  // The weight is a divisor.
  KlobLsq equations(extra);
  bool hasModel = true;
  for (const SvIndex sv : rover.sets.code.l1) {
    RoverSatellite& satellite = rover.satellites[sv];
    const Path& path = roverPaths_[sv] = Trace(broadcast, frame, rover.time, satellite.satPosition);
    satellite.elevation = path.elevation;
    scales.ionoWeight[sv] = static_cast<float>(std::sin(std::max(path.elevation, 0.0) + kSmallestElevation));
    hasModel = hasModel && path.vertical != 0;
    if (rover.sets.code.l2.Test(sv)) AddMeasuredDelay(satellite, channels, equations);
  }
  coefficients_ = {};
  if (!hasModel) return;

  coefficients_ = Estimate(equations, extra, rover.time);
  Bound(rover.sets.code.l1);
  if (extra[Extra::KlobucharMode] == kPlainModel) coefficients_ = {};
  if (extra[Extra::KlobucharMode] == kScaledModel) coefficients_ = {.a = extra[Extra::KlobucharPrior]};
}

void KlobAdjustmentState::AddMeasuredDelay(const RoverSatellite& satellite, const GlonassChannels& channels,
                                           KlobLsq& equations) const {
  constexpr double kSmallestDelay = -20;
  constexpr double kLargestDelay = 120;
  constexpr int kFullySmoothed = 200;

  const SvIndex sv = satellite.sv;
  const auto& [l1, l2] = satellite.signal;
  const double delay =
      (l1.code - l2.code) / (delayFactor(channels, sv, Band::L1) - delayFactor(channels, sv, Band::L2));
  if (delay < kSmallestDelay || delay > kLargestDelay) {
    log_.Print("KlobAdjustment: deselected(%2d) = %.1f\n", sv.Value(), delay);
    return;
  }
  const double weight = std::clamp(std::min(l1.lockCount, l2.lockCount), 1, kFullySmoothed) * (1.0 / kFullySmoothed);
  const Path& path = roverPaths_[sv];
  equations.solver.AddObservation({path.obliquity * path.vertical, path.obliquity, 1}, delay, weight);
  ++equations.measurements;
  equations.sigmaSum += 1 / weight;
}

KlobCoefficients KlobAdjustmentState::Estimate(const KlobLsq& equations, const ExtraParams& extra, WeekMs time) {
  constexpr double kCorrelationTime = 1800;
  constexpr double kEnoughMeasurements = 8;

  const std::optional<LsmSolver::Fit> fit = equations.solver.Solve();
  if (!fit) {
    log_.Print("\n!! Unable to solve klobuchar equation (%d measurements)\n", equations.measurements);
    return {a_.Value(), b_.Value(), c_.Value()};
  }

  const double missing = tuningOr(extra, Extra::KlobucharCountThreshold, kEnoughMeasurements) - equations.measurements;
  const double meanSigma = equations.sigmaSum / equations.measurements;
  const double noise = std::max(missing > 0 ? meanSigma * missing : meanSigma, fit->largestResidual);
  const double correlationTime = tuningOr(extra, Extra::KlobucharCorrelationTime, kCorrelationTime);
  const auto smooth = [&](KlobCoefficientFilter& filter, double sample) {
    return filter.SmoothKlobCoefficient(ToSeconds(time), sample, noise, correlationTime);
  };
  return {smooth(a_, std::clamp(fit->solution[0], kSmallestScale, kLargestScale)), smooth(b_, fit->solution[1]),
          smooth(c_, fit->solution[2])};
}

void KlobAdjustmentState::Bound(SvSet satellites) {
  bool tooSmall = false;
  bool tooLarge = false;
  for (const SvIndex sv : satellites) {
    const double broadcast = roverPaths_[sv].vertical;
    tooSmall = tooSmall || coefficients_.VerticalDelay(broadcast) < kSmallestScale * broadcast;
    tooLarge = tooLarge || coefficients_.VerticalDelay(broadcast) > kLargestScale * broadcast;
  }
  if (tooSmall) log_.Print("Kob MIN found\n");
  if (tooLarge) log_.Print("Kob MAX found\n");
  if (tooSmall || tooLarge) coefficients_ = {tooSmall ? kSmallestScale : kLargestScale, 0, coefficients_.c};
}

void KlobAdjustmentState::CollectMeasuredIono(const GlonassChannels& channels, bool compensate, RoverEpoch& rover) {
  klobucharCorrectionSets_.expireSvTimeSets(rover.time);
  for (const SvIndex sv : rover.sets.code.l1) {
    const double delay = compensate ? SlantDelay(roverPaths_[sv]) : 0;
    removeDelay(rover, sv, channels, delay);
    klobucharCorrectionSets_.rover.Store(sv, rover.time, delay);
  }
}

void KlobAdjustmentState::ComputeKlobucharIono(const KlobucharParams& broadcast, const LocalFrame& baseFrame,
                                               const GlonassChannels& channels, bool compensate,
                                               const RoverEpoch& rover, BaseEpoch& base) {
  const SvSet shared = rover.sets.code.l1 & base.satellites.Present();
  for (const SvIndex sv : shared) {
    const double delay =
        compensate ? SlantDelay(Trace(broadcast, baseFrame, rover.time, rover.satellites[sv].satPosition)) : 0;
    removeDelay(base, sv, channels, delay);
    klobucharCorrectionSets_.base.Store(sv, rover.time, delay);
  }
}

}  // namespace plotvista::engine
