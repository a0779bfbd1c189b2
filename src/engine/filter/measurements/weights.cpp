#include "engine/filter/measurements/weights.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/angles.h"

namespace plotvista::engine {
namespace {

constexpr double kSinFiveDegrees = 0.08715574;

// Variances of a code at the zenith, m^2.
constexpr double kCodeNoiseAtUnitWeight = 10000;
constexpr double kMultipathVariance = 3;
constexpr double kTroposphereVariance = 0.01;
constexpr double kMeasuredIonosphereVariance = 0.25;
constexpr double kModelledIonosphereVariance = 1;
constexpr double kIgnoredIonosphereVariance = 4;
constexpr double kCorrectedOrbitVariance = 0.25;
constexpr double kHalfCorrectedOrbitVariance = 1.5;

// The independent samples that each second of the receiver's smoothing adds.
constexpr double kNoiseSamplesPerSecond = 0.5;
constexpr double kMultipathSamplesPerSecond = 0.01;

// The errors of a carrier's change.
constexpr double kPhaseJitterAtUnitWeight = 2000;  // rad^2
constexpr double kSigmaAtFiveDegrees = 0.02;       // m
constexpr double kDriftSigma = 0.01;               // m/s
constexpr double kPossibleSlipSigma = 0.2;         // m

/// Near 10^(snr / 10), within 100 and a million.
double SnrWeight(int snr) {
  constexpr std::array kDecades{1e2, 1e3, 1e4, 1e5, 1e6};
  constexpr int kLowest = 20;
  constexpr int kHighest = 60;
  const int above = std::clamp(snr, kLowest, kHighest) - kLowest;
  return kDecades[above / 10] * (1 + 9 * Square(above % 10 / 10.0));
}

double LimitedSine(double elevation) { return std::max(std::sin(elevation), kSinFiveDegrees); }

double ZenithIonosphereVariance(KfpCorrections flags) {
  if (flags.HasAny({KfpCorrection::SbasIonosphere, KfpCorrection::Dgps})) return kMeasuredIonosphereVariance;
  return flags.Has(KfpCorrection::Klobuchar) ? kModelledIonosphereVariance : kIgnoredIonosphereVariance;
}

double OrbitAndClockVariance(KfpCorrections flags, double uncorrected) {
  if (flags.Has(kSbasOrbitAndClock) || flags.Has(KfpCorrection::Dgps)) return kCorrectedOrbitVariance;
  return flags.HasAny(kSbasOrbitAndClock) ? kHalfCorrectedOrbitVariance : uncorrected;
}

}  // namespace

float KfpCodeSigma(const KfpSvRecord& record, double satRms, double dgpsVariance) {
  constexpr int kMaxLockCount = 256;
  const double lockCount = std::min(record.signal.smoothingCount, kMaxLockCount);
  const double sine = LimitedSine(record.direction.elevation);

  const double thermal =
      kCodeNoiseAtUnitWeight / SnrWeight(record.signal.snr) / (kNoiseSamplesPerSecond * lockCount + 1);
  const double multipath = kMultipathVariance / Square(sine) / (kMultipathSamplesPerSecond * lockCount + 1);
  const double ionosphere = ZenithIonosphereVariance(record.flags) / sine;
  const double troposphere = kTroposphereVariance / Square(Square(sine));
  const double orbitAndClock = OrbitAndClockVariance(record.flags, satRms);
  const double unseenByBase = record.flags.Has(KfpCorrection::Dgps) ? 0 : dgpsVariance;
  return static_cast<float>(std::sqrt(thermal + multipath + ionosphere + troposphere + orbitAndClock + unseenByBase));
}

float KfpCarrierSigma(const KfpSvRecord& record, double interval) {
  constexpr double kMaxWeight = 40000;
  const double weight = std::min(SnrWeight(record.signal.snr), kMaxWeight);
  const double sine = LimitedSine(ToRadians(record.reportedElevationDegrees));

  const double jitter = kPhaseJitterAtUnitWeight * Square(kL1Wavelength / kTwoPi) / weight;
  const double elevation = kSinFiveDegrees / sine * Square(kSigmaAtFiveDegrees);
  const double drift = Square(kDriftSigma * interval);
  const double slip = record.signal.warnings.PossibleSlip() ? Square(kPossibleSlipSigma) : 0;
  return static_cast<float>(std::sqrt(jitter + elevation + drift + slip));
}

}  // namespace plotvista::engine
