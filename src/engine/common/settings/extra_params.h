#pragma once

#include <array>

namespace plotvista::engine {

/// The numbered tuning values of "supp.ini" that the engine reads. 0 always means "not used".
enum class Extra {
  OrbitErrorMode = 0,  ///< 1 no orbit variance, 2 always the ppm model; above 0 the next four apply.
  OrbitErrorPpm = 1,
  OrbitAlongTrackSigma = 2,
  OrbitRadialSigma = 3,
  OrbitCrossTrackSigma = 4,
  FixAgeMode = 5,  ///< Unless 0, the next three apply, also to fixes on one band.
  FixAgeTauMax = 6,
  FixAgeTauMin = 7,
  FixAgeLimit = 8,     ///< Seconds.
  KlobucharMode = 10,  ///< 1 the broadcast model, 2 scaled by the prior; unless 0, the next four apply.
  KlobucharPrior = 11,
  KlobucharCorrelationTime = 12,
  KlobucharCountThreshold = 13,
  KlobucharPriorSigma = 14,
  IonospherePpmRule = 15,  ///< 1 to 11.
  NetworkIonoJumpFactor = 16,
  NetworkGeometricJumpFactor = 17,
  ArrowStabilityRule = 20,  ///< 1 selects the rule of the next three.
  ArrowStabilityOffset = 21,
  ArrowStabilityRatioFactor = 22,
  ArrowStabilityRankFactor = 23,
  ArrowLengthLimit = 24,  ///< Metres.
  StabilityTableRow = 25,
  StabilityFactor = 29,
  RmsNormaliser = 35,
  AdaptRmsNormaliser = 36,
  NoCarrierAdaptation = 37,
  WetCutoffDegrees = 38,
  DryCutoffDegrees = 39,
  YoungLockLimit = 40,
  CriticalRatioFactor = 41,
  CriticalRatioSnr = 42,  ///< dB-Hz; unless 0, the critical ratio's factor follows the mean SNR.
  SbasHalfCycles = 43,
  KeepSbasCodeCalibration = 44,
  CriticalRatioPerKm = 45,
  ExtraBaselineLength = 46,  ///< Metres, added in quadrature.
  ArrowAdjustmentMode = 47,  ///< 1 no elevation step, 2 off.
  BaseChangeReaction = 48,   ///< 1 shift the baseline, 2 reset the frame, 3 drop it.
  NoSbasGeoTracking = 49,
  SbasGeoErrorLimit = 50,  ///< Metres.
  StaticSwitchEpochs = 51,
  StaticSwitchSpeed = 52,  ///< m/s
  DelayedValidationEpochs = 53,
  NetworkNuggetFactor = 54,
  LockIndicatorMode = 56,
  NetworkLongitudeScale = 58,  ///< Degrees.
  NetworkLatitudeScale = 59,   ///< Degrees.
};

struct ExtraParams {
  static constexpr int kCount = 60;

  std::array<double, kCount> values = {1.0};

  constexpr double& operator[](Extra parameter) { return values[static_cast<int>(parameter)]; }
  constexpr double operator[](Extra parameter) const { return values[static_cast<int>(parameter)]; }
  constexpr bool IsSet(Extra parameter) const { return (*this)[parameter] != 0; }
  constexpr double ValueOr(Extra parameter, double fallback) const {
    return IsSet(parameter) ? (*this)[parameter] : fallback;
  }
};

}  // namespace plotvista::engine
