#pragma once

#include <algorithm>
#include <optional>

#include "engine/common/records/dynamics_model.h"
#include "engine/common/settings/extra_params.h"

namespace plotvista::engine {

/// Switches RTK to the static model while the receiver reports no movement, and back, each after some epochs. Two extra
/// parameters give that number and the speed; without the first it never switches.
class DynamicsHysteresis {
 public:
  explicit DynamicsHysteresis(const ExtraParams& extra)
      : enabled_(extra.IsSet(Extra::StaticSwitchEpochs)),
        epochs_(static_cast<int>(std::clamp(extra[Extra::StaticSwitchEpochs], 0.0, 1e9))),
        slowSpeed_(extra[Extra::StaticSwitchSpeed]) {}

  /// Takes each rover epoch's speed in m/s. Gives the model to change to, if any.
  std::optional<int> Step(double speed, int configuredModel) {
    if (!enabled_) return std::nullopt;
    if (!model_) model_ = configuredModel;
    const int candidate = speed <= slowSpeed_ ? kStatic : configuredModel;
    slowCount_ = std::clamp(slowCount_ + (candidate == kStatic ? 1 : -1), 0, epochs_);
    if (candidate == model_ || (slowCount_ != 0 && slowCount_ != epochs_)) return std::nullopt;
    return model_ = candidate;
  }

 private:
  static constexpr int kStatic = static_cast<int>(DynamicsModel::Static);

  bool enabled_;
  int epochs_;
  double slowSpeed_;
  std::optional<int> model_;
  int slowCount_ = 0;
};

}  // namespace plotvista::engine
