// Random days in the field, each played on the whole engine and held against the truth.
//
// $PLOTVISTA_DAYS sets their number and $PLOTVISTA_RANDOM_SEED the first seed, so that a long run can be split over
// processes. $PLOTVISTA_DAY plays one script instead, and prints each solution.

#include <gtest/gtest.h>

#include <iostream>

#include "base/text.h"
#include "tests/engine/rtk/any_day/player.h"
#include "tests/engine/rtk/any_day/shrinker.h"
#include "tests/support/environment.h"

namespace plotvista::test {
namespace {

constexpr std::array<const char*, kFaultCount> kFaultNames{"a wrong \"Fixed\"", "a position more than 10 m off",
                                                           "an error beyond 4 times HRMS or VRMS",
                                                           "no fix after three good minutes"};

/// Of the epochs after three good minutes, those that were rightly fixed.
struct Share {
  int right = 0;
  int all = 0;

  void Add(const Judgement& day) {
    right += day.rightlyFixed;
    all += day.goodEpochs;
  }
  double Percent() const { return all > 0 ? 100.0 * right / all : 100; }
};

/// Why a day is to be looked at. A few errors beyond 4 RMS, or missing fixes, are not worth it.
bool IsBroken(const Judgement& day, Fault fault) {
  if (fault == Fault::BeyondRms) return false;
  if (fault == Fault::NotFixed) return Share{day.rightlyFixed, day.goodEpochs}.Percent() < 50;
  return day.Of(fault).epochs > 0;
}

std::string Describe(const Judgement& day, Fault fault) {
  const auto& [epochs, first, worst] = day.Of(fault);
  return Format("%s at %.1f s (%d epochs, up to %.2f m off)", kFaultNames[static_cast<int>(fault)], first, epochs,
                worst);
}

constexpr std::array kFaults{Fault::WrongFix, Fault::FarOff, Fault::BeyondRms, Fault::NotFixed};

/// With each solution, to look at a day closely.
void PlayScript(const char* script) {
  const std::optional<Day> day = ParseDay(script);
  ASSERT_TRUE(day) << "not a script: " << script;
  const Judgement judgement = Play(*day, true);
  for (const Fault fault : kFaults) {
    if (judgement.Of(fault).epochs > 0) std::cout << Describe(judgement, fault) << "\n";
    EXPECT_FALSE(IsBroken(judgement, fault));
  }
}

TEST(AnyDay, TellsTheTruth) {
  if (const char* const script = std::getenv("PLOTVISTA_DAY")) return PlayScript(script);

  const int firstSeed = RandomSeed();
  const int count = FromEnvironment("PLOTVISTA_DAYS", 40);
  std::array<int, kFaultCount> days{};
  Share all;
  Share oncePerSecond;
  for (int seed = firstSeed; seed < firstSeed + count; ++seed) {
    const Day day = DrawDay(seed);
    const Judgement judgement = Play(day);
    all.Add(judgement);
    if (day.rate == 1) oncePerSecond.Add(judgement);
    for (const Fault fault : kFaults) {
      days[static_cast<int>(fault)] += judgement.Of(fault).epochs > 0;
      if (!IsBroken(judgement, fault)) continue;
      const Day shortest = Shorten(day, [&](const Judgement& played) { return IsBroken(played, fault); });
      std::cout << "day " << seed << " had " << Describe(judgement, fault) << ":\n  " << ToScript(shortest)
                << std::endl;
    }
  }
  const auto& [wrong, farOff, beyondRms, notFixed] = days;
  std::cout
      << Format("Of %d days, %d had a wrong \"Fixed\", %d a position more than 10 m off with six satellites in view, ",
                count, wrong, farOff)
      << Format("and %d an error beyond 4 times HRMS or VRMS. After three good minutes %.1f %% of %d epochs were ",
                beyondRms, all.Percent(), all.all)
      << Format("rightly fixed, and %.1f %% of %d from receivers at 1 Hz.\n", oncePerSecond.Percent(),
                oncePerSecond.all);

  // Strong multipath at a standstill, or with few satellites, is beyond what a receiver with one frequency can tell.
  // Such days are rare, but one more may be among a few.
  const int tolerated = 1 + count / 200;
  EXPECT_LE(wrong, tolerated);
  EXPECT_LE(farOff, tolerated);
  // Echoes may be stronger than usual, and a base may tell late which antenna it has. That is one day in thirty.
  EXPECT_LE(beyondRms, 3 + count / 12);
  EXPECT_GE(all.Percent(), 93);
  EXPECT_GE(oncePerSecond.Percent(), 98);
}

}  // namespace
}  // namespace plotvista::test
