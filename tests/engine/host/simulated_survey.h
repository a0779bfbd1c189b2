#pragma once

#include "tests/support/engine_rig/engine_rig.h"
#include "tests/support/simulated_input/simulated_input.h"
#include "tools/solve/solver.h"

namespace plotvista::test {

/// A rover 300 m from its base, over the end of a week.
struct SimulatedSurvey {
  static inline const sky::Ecef kBase = sky::PlaceAt(48, 11, 500);
  static inline const sky::Ecef kSite = sky::Horizon(kBase).Offset({300, 0, 5});

  sky::SimulatedSky sky{.start = sky::kWeekEnd - std::chrono::seconds(70)};
  sky::Station rover{.track = sky::StandAt(kSite)};
  sky::Station base{.track = sky::StandAt(kBase), .seed = 2};

  solve::EngineInput Input(int epochs, int stationId = 17, sky::Millis interval = std::chrono::seconds(1)) const {
    return SimulateInput(sky, rover, base, epochs, stationId, interval);
  }

  static sky::Instant TimeOf(const engine::SolutionRecord& solution) {
    return sky::AtWeek(solution.wn, sky::Millis(engine::ToWeekMs(solution.tow)));
  }
  /// The number of its epoch.
  int SecondOf(const engine::SolutionRecord& solution) const {
    return static_cast<int>(sky::InSeconds(TimeOf(solution) - sky.start));
  }
  /// Metres.
  double ErrorOf(const engine::SolutionRecord& solution) const {
    return sky::Length(ToEcef(solution.position) - sky.TruePosition(rover, TimeOf(solution)));
  }
};

inline bool IsFixed(const engine::SolutionRecord& solution) {
  return solution.valid && solution.posSolIndicator == engine::SolutionIndicator::RtkFixed;
}

}  // namespace plotvista::test
