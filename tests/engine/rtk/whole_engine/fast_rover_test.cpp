// In a train, a helicopter or an aircraft.

#include <gtest/gtest.h>

#include "tests/engine/rtk/whole_engine/scoring.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

class FastRover : public SimulatedSite {
 protected:
  /// Reaches its velocity within seconds, from `start` on.
  sky::Track SetOff(sky::Enu velocity, double start) const {
    constexpr double kAcceleration = 3;
    const double ramp = std::hypot(velocity.east, velocity.up) / kAcceleration;
    return [=, from = sky::Horizon(horizon_.Offset({300, 0, 5000}))](double time) {
      const double moving = std::max(0.0, time - start);
      const double atFullSpeed = moving < ramp ? moving * moving / (2 * ramp) : moving - ramp / 2;
      return from.Offset({velocity.east * atFullSpeed, 0, velocity.up * atFullSpeed});
    };
  }
};

TEST_F(FastRover, HasAPositionWithinItsStatedErrorsInEveryModeAndAfterATunnel) {
  constexpr int kWarmUp = 20, kRadioGone = 90, kTunnel = 120, kLight = 140, kEnd = 160;
  struct Mode {
    const char* name;
    solve::Options options;
    int correctionsUntil;
  };
  const Mode modes[] = {{"autonomous", {.fast = true}, 0},
                        {"DGPS", {.mode = solve::Mode::Dgps}, kEnd},
                        {"RTK until the radio fails", {.fast = true}, kRadioGone}};
  const sky::Enu train{83}, airliner{250}, helicopter{5, 0, 13}, glider{20, 0, -13}, dive{100, 0, -30};
  for (const sky::Enu velocity : {train, airliner, helicopter, glider, dive}) {
    for (const double start : {-100, 60}) {
      for (const double mask : {5, 25, 30}) {  // Degrees
        // Above the highest one there are four satellites, which cannot tell a climb from the clock.
        if (mask == 30 && velocity.up != 0) continue;
        rover_ = {.track = SetOff(velocity, start), .elevationMask = ToRadians(mask), .positionError = {3, 3, 3}};
        rover_.faults.outages = {{.from = std::chrono::seconds(kTunnel), .until = std::chrono::seconds(kLight)}};
        Trial trial = SimulatedTrial(sky_, rover_, base_, kEnd);
        const solve::EngineInput input = trial.input;
        for (const auto& [name, options, correctionsUntil] : modes) {
          trial.options = options;
          trial.input = input;
          for (int second = correctionsUntil; second < kEnd; ++second) trial.input[second].base.clear();
          const std::map<int, ScoredEpoch> epochs = trial.Run().epochs;
          int right = 0;
          for (int second = kWarmUp; second < kEnd; ++second) {
            const auto epoch = epochs.find(second);
            right += epoch != epochs.end() && epoch->second.horizontal < 4 * epoch->second.hrms &&
                     epoch->second.vertical < 4 * epoch->second.vrms;
          }
          // The first epoch after the tunnel may be without a position.
          EXPECT_GE(right, kEnd - kWarmUp - (kLight - kTunnel) - 1)
              << name << " at " << velocity.east << " and " << velocity.up << " m/s from " << start << " s on, above "
              << mask << " degrees";
        }
      }
    }
  }
}

}  // namespace
}  // namespace plotvista::test
