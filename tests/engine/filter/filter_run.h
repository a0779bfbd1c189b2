#pragma once

#include <functional>
#include <vector>

#include "engine/filter/kfp.h"
#include "tools/sky/recording.h"

namespace plotvista::test {

struct FilterEpoch : engine::KfpEpochResult {
  sky::Instant instant;
};

struct FilterOptions {
  engine::UnifixMode mode = engine::UnifixMode::Any;
  /// What arrives on the corrections port after the rover's epoch.
  std::function<Bytes(sky::Instant)> corrections;
  engine::EngineLog log;
};

/// The recording through receiver messages, data source and position filter. Gives the epochs after the warm-up.
std::vector<FilterEpoch> RunFilter(const sky::Recording& recording, const FilterOptions& options = {});

}  // namespace plotvista::test
