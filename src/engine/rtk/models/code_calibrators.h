#pragma once

#include <array>
#include <optional>

#include "engine/rtk/update/update_statistics.h"

// SBAS codes carry a bias for each satellite, GLONASS codes one for each frequency channel. The RTK filter has no
// states for them: they are learnt beside it, from its post-fit residuals, in single precision.

namespace plotvista::engine {

struct CodeCorrection {
  float correction = 0;  ///< Metres to subtract from the single difference.
  float variance = 0;    ///< Square metres; above 2500 while the bias is unknown.
};

/// A first-order Gauss-Markov process.
struct CodeBiasModel {
  float variance = 0;         ///< Square metres.
  float correlationTime = 1;  ///< Seconds.

  static CodeBiasModel FromSigma(double sigma, double seconds) {
    return {static_cast<float>(Square(sigma)), static_cast<float>(seconds)};
  }
};

/// One bias. Times are seconds of the week.
struct CodeBias {
  float estimate = 0;
  float variance = 0;
  float stepTime = -1;
  int rejections = 0;

  /// Carries the variance to `time`. Returns the share of the bias that persists.
  float Propagate(const CodeBiasModel& model, float time);
  /// `residual` is what remained of the code after the present estimate. One beyond 10 sigma is rejected.
  void Measure(float time, float residual);
};

class SbasCodeCalibrator {
 public:
  explicit SbasCodeCalibrator(EngineLog log) : log_(log) {}

  void SetModel(const CodeBiasModel& model) { model_ = model; }
  void Clear() { biases_ = {}; }
  /// Takes the SBAS satellites of the L1 code residuals. One that has had none for a minute is forgotten.
  void Update(double secondsOfWeek, const ResidualRecord& residuals);
  /// A bias that has rejected five residuals is forgotten here.
  CodeCorrection GetCorrection(SvIndex sv);

 private:
  EngineLog log_;
  CodeBiasModel model_;
  std::array<std::optional<CodeBias>, kSatellitesPerSystem> biases_;
  std::array<float, kSatellitesPerSystem> measurementTimes_{};
};

/// For one band. A channel's bias does not fade, and is kept however long the channel is out of sight.
class GloCodeCalibrator {
 public:
  void SetModel(const CodeBiasModel& model) { model_ = model; }
  void Clear() { biases_ = {}; }
  /// Takes the GLONASS satellites of the band's code residuals.
  void Update(double secondsOfWeek, const ResidualRecord& residuals, const GlonassChannels& channels);
  /// A bias that has rejected ten residuals is forgotten here.
  CodeCorrection GetCorrection(SvIndex sv, const GlonassChannels& channels);

 private:
  static constexpr int kFirstChannel = -7;
  static constexpr int kLastChannel = 24;

  /// Null for a channel out of range.
  std::optional<CodeBias>* SlotOf(int channel);

  CodeBiasModel model_;
  std::array<std::optional<CodeBias>, kLastChannel - kFirstChannel + 1> biases_;
};

}  // namespace plotvista::engine
