#pragma once

#include <array>

#include "engine/common/records/rtk_epoch.h"
#include "engine/common/settings/rtk_settings.h"

// The variance of an observation is receiver noise, which follows the signal's strength, plus multipath, which follows
// the elevation. Both are pessimistic on purpose; the thresholds of the post-fit test are matched to them.

namespace plotvista::engine {

struct WeightConfig {
  /// Multipath variances by `GnssSystem`, cycles^2.
  using SystemVariances = std::array<double, 3>;

  bool bySnr = false;
  bool byElevation = false;
  bool smoothedCode = false;
  bool receiverFlags = false;  ///< The receiver's quality and warning bits count.
  bool slipWarnings = false;   ///< So do its warnings of a possible slip.
  PerBand<SystemVariances> code;
  PerBand<SystemVariances> carrier;
  double noiseCorrelationTime = 0;  ///< Seconds; smoothing does not reduce a term whose time is 0 or less.
  double multipathCorrelationTime = 0;
};

WeightConfig buildWeightConfig(const RtkWorkingSettings& settings);

/// The noise variance relative to that at 30 dB-Hz. An `snr` of 0 is modelled from the elevation, in radians.
double snrFactor(int snr, double elevation);

struct CodeWeight {
  double variance = 0;  ///< L1 cycles^2.
  int quality = 0;      ///< The receiver's index, 0 (good) to 3, where it counted.
};

CodeWeight codeVariance(const WeightConfig& config, const RoverSatellite& satellite, Band band);

/// Cycles^2 of the band.
double carrierVariance(const WeightConfig& config, const RoverSatellite& satellite, Band band);
/// The same, raised for a satellite in one of the band's two warning sets.
double flaggedCarrierVariance(const WeightConfig& config, const RoverSatellite& satellite, Band band, SvSet warnings,
                              SvSet slipWarnings);

}  // namespace plotvista::engine
