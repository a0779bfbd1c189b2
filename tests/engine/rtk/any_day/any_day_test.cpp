// Random days in the field, each played on the whole engine and held against the truth.
//
// $PLOTVISTA_DAYS sets their number and $PLOTVISTA_RANDOM_SEED the first seed, so that a long run can be split over
// processes. $PLOTVISTA_DAY plays one script and prints each solution.

#include <gtest/gtest.h>

#include <iostream>

#include "base/text.h"
#include "tests/engine/rtk/any_day/player.h"
#include "tests/engine/rtk/any_day/shrinker.h"
#include "tests/support/environment.h"

namespace plotvista::test {
namespace {

constexpr std::array kFaultNames{"a wrong \"Fixed\"", "a position more than 10 m off", "an error beyond 4 RMS",
                                 "an epoch not fixed after three good minutes"};

class AnyDay : public testing::Test {
 protected:
  struct Share {
    int right = 0, all = 0;
    double Percent() const { return all ? 100.0 * right / all : 100; }
  };
};

TEST_F(AnyDay, TellsTheTruth) {
  if (const char* const script = std::getenv("PLOTVISTA_DAY")) {
    const std::optional<Day> day = ParseDay(script);
    ASSERT_TRUE(day) << "not a script: " << script;
    const Judgement judgement = Play(*day, true);
    for (int fault = 0; fault < kFaultCount; ++fault) {
      const auto& [epochs, first, worst] = judgement.faults[fault];
      std::cout << Format("%s: %d epochs from %.1f s, up to %.2f m\n", kFaultNames[fault], epochs, first, worst);
    }
    return;
  }

  const int first = RandomSeed();
  const int count = FromEnvironment("PLOTVISTA_DAYS", 40);
  std::array<int, kFaultCount> broken{};
  Share all, oncePerSecond;
  for (int seed = first; seed < first + count; ++seed) {
    const Day day = DrawDay(seed);
    const Judgement judgement = Play(day);
    all.all += judgement.goodEpochs;
    all.right += judgement.rightlyFixed;
    if (day.rate == 1) {
      oncePerSecond.all += judgement.goodEpochs;
      oncePerSecond.right += judgement.rightlyFixed;
    }
    for (int fault = 0; fault < kFaultCount; ++fault) {
      const auto& [epochs, second, worst] = judgement.faults[fault];
      if (epochs == 0) continue;
      ++broken[fault];
      if (fault > static_cast<int>(Fault::FarOff)) continue;
      std::cout << Format("day %d had %s at %.1f s (%d epochs, up to %.2f m):\n  ", seed, kFaultNames[fault], second,
                          epochs, worst)
                << ToScript(Shorten(day, static_cast<Fault>(fault))) << std::endl;
    }
  }
  std::cout << Format(
      "Of %d days, %d had a wrong \"Fixed\", %d a position more than 10 m off with six satellites in view, and %d an "
      "error beyond 4 times HRMS or VRMS. After three good minutes %.1f %% of %d epochs were rightly fixed (%.1f %% of "
      "%d at 1 Hz).\n",
      count, broken[0], broken[1], broken[2], all.Percent(), all.all, oncePerSecond.Percent(), oncePerSecond.all);
  EXPECT_LE(broken[0], 1 + 0.2 * count);
  EXPECT_LE(broken[1], 1 + 0.2 * count);
}

}  // namespace
}  // namespace plotvista::test
