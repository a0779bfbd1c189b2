#include "engine/corrections/smoothing/signal_filter.h"

#include <algorithm>

#include "base/gps_calendar.h"
#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

constexpr double kCodeVariance = 1.0;  // m^2
constexpr double kRateSigma = 0.004;   // m/s
constexpr double kMaxGapSeconds = 100;
constexpr double kMaxSmoothingTime = 255;

}  // namespace

void SignalFilter::Update(double secondsOfWeek, double code, const PerSignal<double>& carriers, SmoothedSignal signal,
                          double bandRatioSquared, const SmoothingIntervals& intervals) {
  if (code == 0) return;
  const std::optional<double> change = PredictCodeChange(carriers, signal, bandRatioSquared);
  double dt = secondsOfWeek - lastTime_.value_or(secondsOfWeek);
  if (dt < 0) dt += kSecondsPerWeek;

  if (!change || !lastTime_ || dt > kMaxGapSeconds) {
    Restart(code);
  } else if (dt > 0) {
    if (order_ == Order::First) {
      FilterFirstOrder(dt, code, *change, intervals.firstOrder);
    } else {
      FilterSecondOrder(dt, code, *change, intervals.secondOrder);
    }
    smoothingTime_ = std::min(smoothingTime_ + dt, kMaxSmoothingTime);
  }
  lastTime_ = secondsOfWeek;
  lastCarriers_ = carriers;
}

void SignalFilter::Restart(double code) {
  code_ = code;
  codeVariance_ = kCodeVariance;
  ResetRate();
  lastTime_.reset();
  smoothingTime_ = 0;
}

int SignalFilter::SmoothingTime() const { return static_cast<int>(smoothingTime_); }

std::optional<double> SignalFilter::CarrierChange(const PerSignal<double>& carriers, SmoothedSignal carrier) const {
  if (carriers[carrier] == 0 || lastCarriers_[carrier] == 0) return std::nullopt;
  return carriers[carrier] - lastCarriers_[carrier];
}

std::optional<double> SignalFilter::PredictCodeChange(const PerSignal<double>& carriers, SmoothedSignal signal,
                                                      double bandRatioSquared) {
  const std::optional<double> ca = CarrierChange(carriers, SmoothedSignal::Ca);
  const std::optional<double> p1 = CarrierChange(carriers, SmoothedSignal::P1);
  const std::optional<double> l1 = !ca || (p1 && signal == SmoothedSignal::P1) ? p1 : ca;
  const std::optional<double> l2 = CarrierChange(carriers, SmoothedSignal::P2);

  if (l1 && l2) {
    order_ = Order::First;
    const double ionosphere = -(*l1 - *l2) / (1 - bandRatioSquared);
    return signal == SmoothedSignal::P2 ? *l2 + 2 * ionosphere * bandRatioSquared : *l1 + 2 * ionosphere;
  }
  if ((l1 || l2) && order_ != Order::Second) {
    order_ = Order::Second;
    ResetRate();
  }
  return l1 ? l1 : l2;
}

void SignalFilter::FilterFirstOrder(double dt, double code, double change, double interval) {
  const double predicted = code_ + change;
  const double variance = codeVariance_ + kCodeVariance / Square(interval) * Square(dt);
  const double gain = variance / (variance + kCodeVariance);
  code_ = predicted + gain * (code - predicted);
  codeVariance_ = variance - variance * gain;
}

void SignalFilter::FilterSecondOrder(double dt, double code, double change, double interval) {
  const double noise = kCodeVariance / Square(Square(interval));
  const double predicted = code_ + rate_ * dt + change;
  const double variance = codeVariance_ + 2 * covariance_ * dt + rateVariance_ * dt * dt + noise * dt * dt * dt / 3;
  const double covariance = covariance_ + rateVariance_ * dt + noise * dt * dt / 2;
  const double codeGain = variance / (variance + kCodeVariance);
  const double rateGain = covariance / (variance + kCodeVariance);

  code_ = predicted + codeGain * (code - predicted);
  rate_ += rateGain * (code - predicted);
  codeVariance_ = variance - variance * codeGain;
  covariance_ = covariance - variance * rateGain;
  rateVariance_ = rateVariance_ + noise * dt - covariance * rateGain;
}

void SignalFilter::ResetRate() {
  rate_ = 0;
  covariance_ = 0;
  rateVariance_ = Square(kRateSigma);
}

}  // namespace plotvista::engine
