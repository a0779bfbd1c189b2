#include "tests/engine/filter/filter_run.h"

#include <gtest/gtest.h>

#include "tests/support/engine_rig/engine_rig.h"

namespace plotvista::test {

std::vector<FilterEpoch> RunFilter(const sky::Recording& recording, const FilterOptions& options) {
  EngineRig rig;
  rig.shared.unifixMode = options.mode;
  engine::Kfp kfp(*rig.source, rig.configuration, options.log);
  std::vector<FilterEpoch> epochs;
  for (const sky::Epoch& epoch : recording.epochs) {
    rig.Feed(epoch, recording);
    if (options.corrections) rig.corrections.Push(options.corrections(epoch.time));
    if (const auto result = kfp.Step(rig.shared)) epochs.push_back({*result, epoch.time});
  }
  EXPECT_GE(std::ssize(epochs), std::ssize(recording.epochs) - 15);
  return epochs;
}

}  // namespace plotvista::test
