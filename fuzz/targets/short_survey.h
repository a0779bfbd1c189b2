#pragma once

#include "tests/support/simulated_input/simulated_input.h"
#include "tools/sky/simulated_sky.h"
#include "tools/solve/solver.h"

namespace plotvista::fuzz {

/// A rover and a base 100 m apart, for just long enough to get RTK solutions.
struct ShortSurvey {
  static constexpr int kEpochCount = 16;

  static const ShortSurvey& Get();

  sky::SimulatedSky sky;
  sky::Station rover{.track = sky::StandAt(sky::PlaceAt(48, 11, 500))};
  sky::Station base{.track = sky::StandAt(sky::PlaceAt(48.0009, 11, 500))};
  sky::Recording roverRecording = sky.Record(rover, kEpochCount);
  sky::Recording baseRecording = sky.Record(base, kEpochCount);
  solve::EngineInput input = test::SimulateInput(sky, rover, base, kEpochCount);
};

inline const ShortSurvey& ShortSurvey::Get() {
  static const ShortSurvey survey;
  return survey;
}

}  // namespace plotvista::fuzz
