#pragma once

#include <limits>

// The defaults are the engine's operating values. settings_keys.cpp gives each field's key in its file.
//
// The RTK core could take L2 and GLONASS too, but base epochs hold only L1 of GPS and SBAS. What is marked "no data"
// concerns nothing else, so its keys are accepted and have no effect.

namespace plotvista::engine {

/// "main.ini": what the RTK core processes and models.
struct MainSettings {
  bool useGlonass = true;  ///< No data.
  bool useSbas = true;
  bool useL1Code = true;
  bool useL1Carrier = true;
  bool useL2Code = true;             ///< No data.
  bool useL2Carrier = true;          ///< No data.
  bool ionoFreeOnly = false;         ///< Without L2 there is no solution then.
  double codeDecimation = 1.0;       ///< Seconds.
  int snrMask = 26;                  ///< dB-Hz
  int elevationMask = 5;             ///< Degrees.
  double fixingElevationMask = 5.0;  ///< Degrees.

  int kinematicsModel = 7;  ///< A `DynamicsModel`; the filters ignore other values.
  int clockModel = 0;       ///< 0 to 4; the filter ignores other values.
  bool ionosphereEstimation = true;
  bool klobucharCompensation = true;
  bool troposphereEstimation = true;
  bool wetTroposphereCompensation = true;
  bool codeBiasEstimation = true;      ///< No data.
  bool phaseCenterEstimation = false;  ///< No data.
  bool kpiInitialisation = false;      ///< Start from the known-baseline file.
  bool arrowOperation = false;         ///< The baseline has a known length.

  int fixingStrategy = 0;       ///< 0 L1 and L2 together, 1 L2 first, 2 L2 only. Without L2 only 0 fixes.
  int fixingReliability = 2;    ///< 0 never fixes.
  bool allowGlonassFix = true;  ///< No data.
  bool flyingRtk = true;
  double searchDecimation = 1.0;  ///< Seconds.
  double maxInstantFixRangeKm = 20.0;

  // Accepted and kept; nothing reads it.
  double maxFixRangeKm = 60.0;
};

// What a receiver's warning of a possible slip does: the values of `SuppSettings::slipWarningMode`.
inline constexpr int kIgnoreSlipWarning = 0;
inline constexpr int kDropOnSlipWarning = 1;     ///< It counts as a loss of lock.
inline constexpr int kInflateOnSlipWarning = 2;  ///< It raises the noise.

/// "supp.ini": the tuning of the RTK core. Lengths are metres and times seconds unless the name says otherwise.
struct SuppSettings {
  // Measurement noise; carrier sigmas are cycles.
  bool applyCodeSmoothing = true;
  bool weightMultipathByElevation = true;
  bool applySnr = true;
  int nonCoherentSnr = 35;  ///< dB-Hz; a weaker carrier is not fixed.
  int slipWarningMode = kIgnoreSlipWarning;
  double gpsCode1Sigma = 3.0;
  double gpsCarrier1Sigma = 0.05;
  double gpsCode2Sigma = 3.0;      ///< No data.
  double gpsCarrier2Sigma = 0.05;  ///< No data.
  double sbasCode1Sigma = 3.0;
  double sbasCarrier1Sigma = 0.05;
  double glonassCode1Sigma = 3.0;      ///< No data.
  double glonassCarrier1Sigma = 0.05;  ///< No data.
  double glonassCode2Sigma = 3.0;      ///< No data.
  double glonassCarrier2Sigma = 0.05;  ///< No data.
  int noiseCorrelationTime = 2;
  int multipathCorrelationTime = 100;

  // Combinations.
  /// With 1 and 2 the noise of L1 counts the errors below. 2 decorrelates L2 with a computed alpha, the others with the
  /// preset one.
  int carrierCombination = 1;
  double presetAlpha = 0.0;  ///< No data.
  double decorrIonospherePpm = 0.0;
  bool decorrWeightIonoByElevation = true;
  double decorrTroposphereSigma = 0.0;
  double decorrOrbitPpm = 0.0;

  // Network corrections.
  double ionosphereScaleWithFkp = 1.0;
  double covarianceScaleWithoutFkp = 1.0;

  // Ambiguity search.
  int minSearchSatellites = 5;
  double maxSearchSigma = 2.0;
  int ratioSmoothingEpochs = 0;  ///< 0 counts as 1.
  int stabilityEpochs = 0;
  int integersSearched = 10;
  int partialFixMinDifferences = 800;
  int partialFixMaxDeselected = 2;
  int partialFixMinTime = 100;
  double partialFixMaxSigma = 0.5;
  double partialFixThresholdFactor = 1.5;

  // Ionosphere.
  double ionospherePpm = 1.5;
  bool weightPpmByElevation = true;
  double ionosphereCorrelationTime = 1.0;
  double ionosphereOffBelowKm = 2.0;
  double ionosphereOnAboveKm = 3.0;
  double ionosphereOffAboveKm = 200.0;
  bool ionosphereForCode = true;

  // Troposphere.
  double troposphereLengthPpm = 0.05;
  /// By how much the refractivity of the air near the ground departs from the standard atmosphere's.
  double troposphereHeightPpm = 40.0;
  int troposphereCorrelationTime = 10;
  int troposphereOffBelowKm = 15;
  int troposphereOffBelowHeight = 100;
  bool troposphereForCode = true;

  // Bias states; drifts are per second, those of ambiguities in cycles.
  double phaseCenterOffset = 0.0;   ///< No data.
  double phaseCenterSigma = 0.005;  ///< No data.
  double phaseCenterDrift = 1e-10;  ///< No data.
  int maxPhaseCenterAge = 1800;     ///< No data.
  double codeBiasSigma = 10.0;      ///< No data.
  double codeBiasDrift = 1e-06;     ///< No data.
  double commonAmbiguityDrift = 10.0;
  double independentAmbiguityDrift = 1e-10;
  double glonassGpsAmbiguityDrift = 1e-05;  ///< No data.

  // Resets and guards.
  int minInitialisationSatellites = 5;
  double maxCarrierResidualNorm = 0.02;
  int maxDataHole = 250;
  double maxRms = 10000.0;
  double maxPositionDegradation = 10000.0;
  int maxAmbiguityAge = 61;
  int maxIonosphereAge = 250;
  int maxCodeBiasAge = 1000;  ///< No data.
  int maxCarrierSkipCount = 5;
  int maxSlipsToIsolate = 3;
  double slipThresholdFactor = 0.5;
  int maxOutliersToIsolate = 3;
  double outlierThresholdFactor = 2.0;

  // SBAS and GLONASS biases.
  double sbasCodeBiasSigma = 5.0;
  double sbasCodeBiasCorrelationTime = 100.0;
  double glonassCodeBiasSigma = 5.0;               ///< No data.
  double glonassCodeBiasCorrelationTime = 1000.0;  ///< No data.

  bool josephUpdate = false;

  // Code smoothing. The smoothers are set up with these, but not fed.
  int smoothingAlgorithm = 1;  ///< 0 none, 1 first order by both carriers, 2 second order by its own.
  bool smoothBaseData = true;
  int secondOrderSmoothingTime = 600;
  int firstOrderSmoothingTime = 1800;
  int caP1ReceiverBiasTime = 300;
  int caP1SatelliteBiasTime = 10000;
  double caP1CombinationFactor = 0.0;  ///< Calibrators are needed unless it is 0 or 1.

  bool rAdaptation = false;  ///< Scale the measurement noise by the health statistic.

  // Accepted and kept; nothing reads these.
  int primaryBand = 1;
  int codeCombination = 2;
  bool useSatellitesWithoutFkp = true;
  bool trustZeroFkp = true;
  bool searchGpsGlonassReferences = false;
  double gpsGlonassBiasTolerance = 0.1;  ///< Cycles.
  double glonassChannelCodeSigma = 3.0;
  double glonassChannelCarrierSigma = 0.01;  ///< Cycles.
  double slipFixTolerance = 0.05;            ///< Cycles.
  double sbasCarrierBiasSigma = 0.0;
  double sbasCarrierBiasCorrelationTime = 0.0;
  int baseGpsSnrMask = 33;
  int baseGlonassSnrMask = 33;
  int baseSbasSnrMask = 30;
  int baseSmoothCountMask = 30;
};

/// "arrow.in": the baseline between two antennas on one rigid body.
struct ArrowSettings {
  double length = 10.0;       ///< Metres.
  double lengthSigma = 0.01;  ///< Metres.
  int maxElevation = 15;      ///< Degrees.
  int maxIterations = 0;
  double convergenceFactor = 1.0;
  double sigmaInflation = 0.5;
};

/// The settings that the RTK core works with. The application can change some of them while the engine runs.
struct RtkWorkingSettings {
  MainSettings main;
  SuppSettings supp;
  ArrowSettings arrow;
  bool engineDebugOutput = true;
  bool useSupplementaryData = true;
  bool roverOnly = false;
  int neverFixBefore = 0;  ///< Seconds since the last reset.
  int alwaysFixAfter = std::numeric_limits<int>::max();
};

}  // namespace plotvista::engine
