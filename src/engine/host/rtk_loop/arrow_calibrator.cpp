#include "engine/host/rtk_loop/arrow_calibrator.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace plotvista::engine {
namespace {

constexpr int kLongestTrialMs = 1800000;
constexpr int kFixedMsPerTrial = 60000;
constexpr int kTooFewSamples = 10;
constexpr int kFewestFixedAmbiguities = 5;
// Metres.
constexpr double kDispersionTolerance = 0.02;
constexpr double kPassTolerance = 0.02;

}  // namespace

void ArrowCalibrator::Trial::Add(const RtkEpochResult& result) {
  const int fixed = std::max(result.fixedAmbiguities.l1, result.fixedAmbiguities.l2);
  if (result.status == RtkStatus::Fixed && fixed >= kFewestFixedAmbiguities) {
    if (samples > 0) fixedMs += std::abs(DifferenceMs(result.time, lastTime));
    const double length = Norm(result.baseline);
    ++samples;
    mean += (length - mean) / samples;
    meanSquare += (Square(length) - meanSquare) / samples;
  }
  lastTime = result.time;
  lastEpochCounter = result.epochCounter;
}

int ArrowCalibrator::Trial::DurationMs() const { return std::abs(DifferenceMs(lastTime, start)); }

void ArrowCalibrator::Reset() {
  log_.Print("\nARROW_TRIAL: --reset\n");
  trial_.reset();
  passed_.clear();
  length_.reset();
}

void ArrowCalibrator::Step(const RtkEpochResult& result) {
  if (length_) return;
  const bool ended = !trial_ || (trial_->resetRequested && result.epochCounter < trial_->lastEpochCounter);
  if (!ended) return trial_->Add(result);
  Evaluate(trial_.value_or(Trial{}));
  trial_ = Trial{.start = result.time, .lastTime = result.time, .lastEpochCounter = result.epochCounter};
}

std::optional<ResetType> ArrowCalibrator::ResetRequest() {
  if (length_ || !trial_ || trial_->resetRequested) return std::nullopt;
  if (trial_->fixedMs <= kFixedMsPerTrial && trial_->DurationMs() <= kLongestTrialMs) return std::nullopt;
  trial_->resetRequested = true;
  log_.Print("\nARROW: calibrator requested Rtk reset: %d\n", static_cast<int>(ResetType::WholeFilter));
  return ResetType::WholeFilter;
}

void ArrowCalibrator::Evaluate(const Trial& trial) {
  log_.Print("\nARROW_TRIAL: Interval: %d sec    ", trial.DurationMs() / 1000);
  if (trial.samples <= kTooFewSamples) {
    log_.Print("Float: %d", trial.samples);
  } else {
    log_.Print(" [blLen= %.3f ]   ", trial.mean);
    // Rounding can leave the variance of equal samples a little below 0.
    const double dispersion = std::sqrt(std::max(trial.meanSquare - Square(trial.mean), 0.0));
    if (dispersion < kDispersionTolerance) {
      Compare(trial.mean);
    } else {
      log_.Print("disp: %.3f", dispersion);
    }
  }
  log_.Print("\n");
}

/// A length that contradicts the earlier ones replaces them.
void ArrowCalibrator::Compare(double length) {
  const bool agrees =
      std::ranges::all_of(passed_, [&](double other) { return std::abs(length - other) <= kPassTolerance; });
  if (!agrees) passed_.clear();
  passed_.push_back(length);
  if (!agrees) return log_.Print("Not Passed");

  log_.Print("Passed: %zu", passed_.size());
  if (!passed_.full()) return;
  length_ = std::accumulate(passed_.begin(), passed_.end(), 0.0) / static_cast<double>(passed_.size());
  log_.Print(" CALIBRATED! = %.3f", *length_);
}

}  // namespace plotvista::engine
