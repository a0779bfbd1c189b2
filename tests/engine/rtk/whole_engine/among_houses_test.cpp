// Among houses, where echoes have the codes wander by metres.

#include <gtest/gtest.h>

#include "tests/engine/rtk/whole_engine/scoring.h"
#include "tools/sky/town.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

class AmongHouses : public SimulatedSite {};

TEST_F(AmongHouses, UnfixedPositionsAreMostlyWithinTwiceTheirStatedErrors) {
  constexpr int kDays = 12, kSeconds = 420;
  const sky::Enu gate{100, 50, 0}, corner{300, 50, 0}, yard{300, 200, 5};
  for (const solve::Mode mode : {solve::Mode::Dgps, solve::Mode::Rtk}) {
    int unfixed = 0, beyond = 0;
    for (int day = 1; day <= kDays; ++day) {
      rover_ = {.track = sky::WalkAlong(
                    {{horizon_.Offset(gate), 60}, {horizon_.Offset(corner), 60}, {horizon_.Offset(yard)}}, 1.4),
                .seed = 10 * day};
      rover_ = sky::CarriedThroughTown(rover_, 10min);
      Trial trial = SimulatedTrial(sky_, rover_, base_, kSeconds);
      trial.options.mode = mode;
      for (const auto& [second, epoch] : trial.Run().epochs) {
        unfixed += !epoch.fixed;
        beyond += !epoch.fixed && (epoch.horizontal > 2 * epoch.hrms || epoch.vertical > 2 * epoch.vrms);
      }
    }
    EXPECT_GT(unfixed, 2000);
    EXPECT_LT(beyond, 0.15 * unfixed) << "in mode " << static_cast<int>(mode);
  }
}

}  // namespace
}  // namespace plotvista::test
