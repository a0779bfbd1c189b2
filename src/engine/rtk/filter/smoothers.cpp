#include "engine/rtk/filter/smoothers.h"

#include <cmath>

#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

// The contrast filter; metres and seconds.
constexpr double kTimeConstant = 100.0;
constexpr double kSteadyVariance = 0.25;
constexpr double kInputVariance = 0.25;
constexpr double kLongestInput = 0.2;
/// After an input that has jumped by more than this, the filter all but ignores the next ones.
constexpr double kInputJump = 0.1;
constexpr double kVarianceFactorAfterJump = 0.01;

}  // namespace

void ExpSmoother::Reset() {
  value_ = 0;
  log_.Print("[Reset Contrast Ratio Filter]\n");
}

void ContrastRatioFilter::Propagate(double seconds) {
  const double decay = std::exp(-seconds / kTimeConstant);
  smoothed_ *= decay;
  variance_ = variance_ * Square(decay) + (1 - Square(decay)) * kSteadyVariance;
}

void ContrastRatioFilter::Update(Vector3 input, std::optional<WeekMs> time) {
  if (time == time_) return;
  time_ = time;
  if (SquaredNorm(input - lastInput_) > Square(kInputJump)) variance_ *= kVarianceFactorAfterJump;
  lastInput_ = input;

  if (const double length = Norm(input); length > kLongestInput) input *= kLongestInput / length;
  const double gain = variance_ / (variance_ + kInputVariance);
  smoothed_ += gain * (input - smoothed_);
  variance_ *= 1 - gain;
}

}  // namespace plotvista::engine
