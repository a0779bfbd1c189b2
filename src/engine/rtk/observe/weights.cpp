#include "engine/rtk/observe/weights.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"

namespace plotvista::engine {
namespace {

// dB-Hz
constexpr int kReferenceSnr = 30;
constexpr int kLowestSnr = 15;
constexpr int kHighestSnr = 55;
constexpr int kModelSnrAtHorizon = 25;

// Variances are cycles^2.
constexpr double kCodeNoise = Square(2.0) * kL1CyclesPerMetreSquared;  ///< At the reference SNR.
constexpr double kCodeHorizonExcess = 2.5;
constexpr std::array kCodeQualityVariance = {0.0, 25.0, 400.0, 400.0};
constexpr int kLongestSmoothing = 255;
/// A code that has only just been acquired starts with a sigma of 10 m.
constexpr double kAcquisitionVariance = Square(10.0) * kL1CyclesPerMetreSquared;
constexpr double kAcquisitionDecay = 0.2;
constexpr int kAcquisitionLockCount = 10;

constexpr double kCarrierNoise = Square(0.05);  ///< At the reference SNR.
constexpr double kCarrierHorizonExcess = 7.5;
constexpr double kGlonassCarrierVariance = Square(0.02);
constexpr double kWarningVariance = 4.0;
constexpr double kSlipWarningVariance = 0.25;

WeightConfig::SystemVariances variancesOf(double gps, double sbas, double glonass, double cyclesPerUnit) {
  return {Square(gps * cyclesPerUnit), Square(sbas * cyclesPerUnit), Square(glonass * cyclesPerUnit)};
}

double varianceFor(const WeightConfig::SystemVariances& variances, SvIndex sv) {
  return variances[static_cast<int>(sv.System())];
}

/// 1 + `horizonExcess` at the horizon; the excess falls by a factor e every 15 degrees.
double multipathFactor(double elevation, double horizonExcess) {
  return 1 + horizonExcess * std::exp(-std::clamp(elevation, 0.0, kHalfPi) / ToRadians(15));
}

/// The number of independent samples that the smoothing has averaged.
double smoothingGain(int lockCount, double correlationTime) {
  return correlationTime > 0 ? std::clamp(lockCount, 0, kLongestSmoothing) / correlationTime + 1 : 1;
}

}  // namespace

WeightConfig buildWeightConfig(const RtkWorkingSettings& settings) {
  const SuppSettings& supp = settings.supp;
  const bool supplementary = settings.useSupplementaryData;
  return {
      .bySnr = supplementary && supp.applySnr,
      .byElevation = supp.weightMultipathByElevation,
      .smoothedCode = supplementary && supp.applyCodeSmoothing,
      .receiverFlags = supplementary,
      .slipWarnings = supp.slipWarningMode == kInflateOnSlipWarning,
      .code = {variancesOf(supp.gpsCode1Sigma, supp.sbasCode1Sigma, supp.glonassCode1Sigma, kL1CyclesPerMetre),
               variancesOf(supp.gpsCode2Sigma, supp.gpsCode2Sigma, supp.glonassCode2Sigma, kL1CyclesPerMetre)},
      .carrier = {variancesOf(supp.gpsCarrier1Sigma, supp.sbasCarrier1Sigma, supp.glonassCarrier1Sigma, 1),
                  variancesOf(supp.gpsCarrier2Sigma, supp.gpsCarrier2Sigma, supp.glonassCarrier2Sigma, 1)},
      .noiseCorrelationTime = static_cast<double>(supp.noiseCorrelationTime),
      .multipathCorrelationTime = static_cast<double>(supp.multipathCorrelationTime),
  };
}

double snrFactor(int snr, double elevation) {
  if (snr == 0) {
    const double rise = std::sqrt(std::max(0.0, std::sin(elevation)));
    snr = kModelSnrAtHorizon + static_cast<int>((kHighestSnr - kModelSnrAtHorizon) * rise);
  }
  const float bels = static_cast<float>(kReferenceSnr - std::clamp(snr, kLowestSnr, kHighestSnr)) * 0.1F;
  return std::pow(10.0, double{bels});
}

CodeWeight codeVariance(const WeightConfig& config, const RoverSatellite& satellite, Band band) {
  const RoverSignal& signal = satellite.signal[band];
  double noise = kCodeNoise;
  double multipath = varianceFor(config.code[band], satellite.sv);
  if (config.bySnr) noise *= snrFactor(signal.snr, satellite.elevation);
  if (config.byElevation) multipath *= multipathFactor(satellite.elevation, kCodeHorizonExcess);
  if (config.smoothedCode) {
    noise /= smoothingGain(signal.lockCount, config.noiseCorrelationTime);
    multipath /= smoothingGain(signal.lockCount, config.multipathCorrelationTime);
  }

  const int quality = config.receiverFlags ? signal.flags.CodeQuality() : 0;
  double variance = multipath + noise + kCodeQualityVariance[quality];
  if (signal.lockCount < kAcquisitionLockCount) {
    variance += kAcquisitionVariance * std::exp(-kAcquisitionDecay * signal.lockCount);
  }
  return {variance, quality};
}

double carrierVariance(const WeightConfig& config, const RoverSatellite& satellite, Band band) {
  double noise = kCarrierNoise;
  double multipath = varianceFor(config.carrier[band], satellite.sv);
  if (config.bySnr) noise *= snrFactor(satellite.signal[band].snr, satellite.elevation);
  if (config.byElevation) multipath *= std::sqrt(multipathFactor(satellite.elevation, kCarrierHorizonExcess));
  return multipath + noise + (satellite.sv.IsGlonass() ? kGlonassCarrierVariance : 0);
}

double flaggedCarrierVariance(const WeightConfig& config, const RoverSatellite& satellite, Band band, SvSet warnings,
                              SvSet slipWarnings) {
  const double variance = carrierVariance(config, satellite, band);
  if (!config.receiverFlags) return variance;
  if (warnings.Test(satellite.sv)) return variance + kWarningVariance;
  return config.slipWarnings && slipWarnings.Test(satellite.sv) ? variance + kSlipWarningVariance : variance;
}

}  // namespace plotvista::engine
