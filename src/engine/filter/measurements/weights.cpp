#include "engine/filter/measurements/weights.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/angles.h"

namespace plotvista::engine {
namespace {

constexpr double kSinFiveDegrees = 0.08715574;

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
  if (flags.HasAny({KfpCorrection::SbasIonosphere, KfpCorrection::Dgps})) return 0.25;
  return flags.Has(KfpCorrection::Klobuchar) ? 1.0 : 4.0;
}

double OrbitAndClockVariance(KfpCorrections flags, double uncorrected) {
  if (flags.Has(kSbasOrbitAndClock) || flags.Has(KfpCorrection::Dgps)) return 0.25;
  return flags.HasAny(kSbasOrbitAndClock) ? 1.5 : uncorrected;
}

}  // namespace

float KfpCodeSigma(const KfpSvRecord& record, double satRms, double dgpsVariance) {
  constexpr int kMaxLockCount = 256;
  const double lockCount = std::min(record.signal.smoothingCount, kMaxLockCount);
  const double sine = LimitedSine(record.direction.elevation);

  const double thermal = 10000 / SnrWeight(record.signal.snr) / (0.5 * lockCount + 1);
  const double multipath = 3 / Square(sine) / (0.01 * lockCount + 1);
  const double ionosphere = ZenithIonosphereVariance(record.flags) / sine;
  const double troposphere = 0.01 / Square(Square(sine));
  const double orbitAndClock = OrbitAndClockVariance(record.flags, satRms);
  const double unseenByBase = record.flags.Has(KfpCorrection::Dgps) ? 0 : dgpsVariance;
  return static_cast<float>(std::sqrt(thermal + multipath + ionosphere + troposphere + orbitAndClock + unseenByBase));
}

float KfpCarrierSigma(const KfpSvRecord& record, double interval) {
  constexpr double kMaxWeight = 40000;
  const double jitter = 2000 * Square(kL1Wavelength / kTwoPi) / std::min(SnrWeight(record.signal.snr), kMaxWeight);
  const double elevation = kSinFiveDegrees / LimitedSine(ToRadians(record.reportedElevationDegrees)) * Square(0.02);
  const double drift = Square(0.01 * interval);
  const double slip = record.signal.warnings.PossibleSlip() ? Square(0.2) : 0;
  return static_cast<float>(std::sqrt(jitter + elevation + drift + slip));
}

}  // namespace plotvista::engine
