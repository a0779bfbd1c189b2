#include "engine/rtk/models/code_calibrators.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

/// `earlier` may lie in the week before.
float secondsSince(float earlier, float time) {
  const float elapsed = time - earlier;
  return elapsed < -kSecondsPerHalfWeek ? elapsed + kSecondsPerWeek : elapsed;
}

float residualOf(const ResidualRecord& residuals, SvIndex sv) {
  return static_cast<float>(residuals.values[residuals.satellites.CountBelow(sv)]);
}

CodeCorrection unknownBias(const CodeBiasModel& model) {
  constexpr float kUnknownVariance = 2500;
  return {0, model.variance + kUnknownVariance};
}

CodeCorrection correctionOf(std::optional<CodeBias>& bias, const CodeBiasModel& model, int maxRejections) {
  if (bias && bias->rejections >= maxRejections) bias.reset();
  return bias ? CodeCorrection{bias->estimate, bias->variance} : unknownBias(model);
}

}  // namespace

float CodeBias::Propagate(const CodeBiasModel& model, float time) {
  constexpr float kShortestCorrelation = 1e-7F;
  const float persistence = model.correlationTime < kShortestCorrelation
                                ? 0
                                : std::exp(-secondsSince(stepTime, time) / model.correlationTime);
  const float share = persistence * persistence;
  variance = (1 - share) * model.variance + share * variance;
  stepTime = time;
  return persistence;
}

void CodeBias::Measure(float time, float residual) {
  constexpr float kMeasurementVariance = 1;
  constexpr float kGateSigmas = 10;
  if (!(std::abs(residual) <= kGateSigmas * std::sqrt(variance))) {
    ++rejections;
    return;
  }
  const float gain = variance / (variance + kMeasurementVariance);
  estimate += gain * residual;
  variance *= 1 - gain;
  stepTime = time;
}

void SbasCodeCalibrator::Update(double secondsOfWeek, const ResidualRecord& residuals) {
  constexpr float kLongestSilence = 60;
  const auto time = static_cast<float>(secondsOfWeek);
  for (const SvIndex sv : kSbasSatellites) {
    std::optional<CodeBias>& bias = biases_[sv.Offset()];
    float& measurementTime = measurementTimes_[sv.Offset()];
    if (bias) bias->estimate *= bias->Propagate(model_, time);

    if (residuals.satellites.Test(sv)) {
      if (!bias) bias = CodeBias{.variance = model_.variance};
      bias->Measure(time, residualOf(residuals, sv));
      measurementTime = time;
    } else if (bias && std::abs(secondsSince(measurementTime, time)) > kLongestSilence) {
      log_.Print("RemoveSbas from calibrator: %d\n", sv.DisplayNumber());
      bias.reset();
    }
  }
}

CodeCorrection SbasCodeCalibrator::GetCorrection(SvIndex sv) {
  constexpr int kMaxRejections = 5;
  assert(sv.IsSbas());
  return correctionOf(biases_[sv.Offset()], model_, kMaxRejections);
}

std::optional<CodeBias>* GloCodeCalibrator::SlotOf(int channel) {
  return channel >= kFirstChannel && channel <= kLastChannel ? &biases_[channel - kFirstChannel] : nullptr;
}

void GloCodeCalibrator::Update(double secondsOfWeek, const ResidualRecord& residuals, const GlonassChannels& channels) {
  const auto time = static_cast<float>(secondsOfWeek);
  const SvSet satellites = residuals.satellites & kGlonassSatellites;
  for (const SvIndex sv : satellites) {
    std::optional<CodeBias>* const slot = SlotOf(channels.Channel(sv));
    if (slot == nullptr) continue;
    std::optional<CodeBias>& bias = *slot;
    if (bias) {
      bias->Propagate(model_, time);
      bias->variance = std::min(bias->variance, model_.variance);
    } else {
      bias = CodeBias{.variance = model_.variance};
    }
    bias->Measure(time, residualOf(residuals, sv));
  }
}

CodeCorrection GloCodeCalibrator::GetCorrection(SvIndex sv, const GlonassChannels& channels) {
  constexpr int kMaxRejections = 10;
  std::optional<CodeBias>* const slot = SlotOf(channels.Channel(sv));
  return slot != nullptr ? correctionOf(*slot, model_, kMaxRejections) : unknownBias(model_);
}

}  // namespace plotvista::engine
