#pragma once

#include <optional>

#include "engine/common/numeric/satellites.h"
#include "engine/common/numeric/sv_set.h"

namespace plotvista::engine {

/// Splits the difference between the C/A and the P1 code into a bias of the receiver, which all satellites share, and
/// one of each satellite. Lengths are metres.
class CaP1Calibrator {
 public:
  /// Time constants in seconds; one that is not above 0 stays as it is.
  void SetIntervals(double receiver, double satellite);

  /// A new time closes the epoch before it. Ignored when a code is 0 or the epoch already has the satellite.
  void AddObservation(double secondsOfWeek, double caCode, double p1Code, SvNumber number);
  /// Brings the epoch's observations into the biases.
  void CloseEpoch();

  double ReceiverBias() const { return receiverBias_; }
  double SatelliteBias(SvNumber number) const { return satellites_[ToSvIndex(number)].bias; }

 private:
  struct Satellite {
    double bias = 0;
    double variance = 1;
    std::optional<double> lastTime;
    double innovation = 0;  ///< Of the open epoch, like the gain.
    double gain = 0;
  };

  double SecondsSince(std::optional<double> time) const;
  double MeanInnovation() const;

  SvArray<Satellite> satellites_;
  SvSet pending_;
  double receiverBias_ = 0;
  double receiverVariance_ = 10;
  std::optional<double> previousTime_;
  std::optional<double> currentTime_;
  double receiverInterval_ = 600;
  double satelliteInterval_ = 10000;
};

}  // namespace plotvista::engine
