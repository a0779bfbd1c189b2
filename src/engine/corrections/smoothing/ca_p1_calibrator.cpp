#include "engine/corrections/smoothing/ca_p1_calibrator.h"

#include <algorithm>
#include <utility>

#include "base/gps_calendar.h"
#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

constexpr double kObservationVariance = 1.0;  // m^2
constexpr double kMaxReceiverNoise = 10.0;    // m^2 in one step
constexpr double kMaxSatelliteStepSeconds = 30;

}  // namespace

void CaP1Calibrator::SetIntervals(double receiver, double satellite) {
  if (receiver > 0) receiverInterval_ = receiver;
  if (satellite > 0) satelliteInterval_ = satellite;
}

void CaP1Calibrator::AddObservation(double secondsOfWeek, double caCode, double p1Code, SvNumber number) {
  if (secondsOfWeek != currentTime_) {
    CloseEpoch();
    previousTime_ = std::exchange(currentTime_, secondsOfWeek);
  }
  const SvIndex sv = ToSvIndex(number);
  if (caCode == 0 || p1Code == 0 || pending_.Test(sv)) return;

  pending_.Set(sv);
  Satellite& satellite = satellites_[sv];
  satellite.innovation = (caCode - p1Code) - (satellite.bias + receiverBias_);
  const double dt = std::min(SecondsSince(satellite.lastTime), kMaxSatelliteStepSeconds);
  satellite.variance += Square(dt / satelliteInterval_);
  satellite.gain = satellite.variance / (satellite.variance + kObservationVariance);
}

void CaP1Calibrator::CloseEpoch() {
  if (pending_.Empty()) return;
  const double mean = MeanInnovation();
  receiverVariance_ += std::min(Square(SecondsSince(previousTime_) / receiverInterval_), kMaxReceiverNoise);
  const double gain = receiverVariance_ / (receiverVariance_ + kObservationVariance);
  receiverBias_ += gain * mean;
  receiverVariance_ *= 1 - gain;

  for (const SvIndex sv : std::exchange(pending_, {})) {
    Satellite& satellite = satellites_[sv];
    satellite.bias += satellite.gain * (satellite.innovation - mean);
    satellite.variance *= 1 - satellite.gain;
    satellite.lastTime = currentTime_;
  }
}

double CaP1Calibrator::SecondsSince(std::optional<double> time) const {
  if (!time) return kSecondsPerWeek;
  const double elapsed = *currentTime_ - *time;
  return elapsed < 0 ? elapsed + kSecondsPerWeek : elapsed;
}

/// Satellites whose own bias is well known count the most.
double CaP1Calibrator::MeanInnovation() const {
  double weights = 0;
  double sum = 0;
  for (const SvIndex sv : pending_) {
    weights += 1 / satellites_[sv].gain;
    sum += satellites_[sv].innovation / satellites_[sv].gain;
  }
  return sum / weights;
}

}  // namespace plotvista::engine
