// Days on which a position was once wrong, each as the shortest script that showed it.

#include <gtest/gtest.h>

#include "tests/engine/rtk/any_day/player.h"

namespace plotvista::test {
namespace {

struct MendedDay {
  const char* fault;
  const char* script;
};

constexpr MendedDay kMendedDays[] = {
    {"RTK started again from a mark that the rover had left",
     "seed=8 | 60 known-point 0 30 | 120 walk 1 8 | 150 radio-gone 0 270 | 500 walk 0 1"},
    {"\"Static\" counted for epochs from before the key", "delay=8 | 150 walk 2.5 40 | 191 static 0 30"},
    {"the last fix was carried through a blackout at a guessed speed",
     "period=15 | 150 drive 20 60 | 190 blackout 0 8"},
    {"a fix was held that belonged to the base's old coordinates",
     "seed=100272 hour=5.6 code=0.7 pace=7 | 765 base-corrected 7.5 0"},
    {"a rover was taken to stand where no signal told its motion", "| 120 blackout 0 45 | 130 climb 1.3 24"},
    {"a slow climb was lost in the noise of short epochs", "hour=1.3 rate=5 period=15 | 301 raise-pole 1.2 13"},
    {"satellites that settled on a half cycle looked like motion", "seed=801307 hour=11.8 | 60 shade 4 115"},
    {"a base started again and counted its losses of lock as before", "seed=11 hour=11 rtcm=2 | 150 base-restart 0 20"},
    {"the same after losses before its restart",
     "seed=900857 hour=21 rtcm=2 | 60 base-shade 7 12 | 198 base-restart 0 25"},
    {"the air between the heights of base and rover was taken to be as in the standard atmosphere",
     "seed=930683 hour=5.2 rise=-77 pace=9.1 | 873 unhealthy 2 0 | 876 receiver-restart 0 57 | 991 shade 6 69"},
    {"a float solution that had gone astray was sure of itself",
     "seed=810355 hour=22 rise=54 period=2 | 60 base-shade 6 55 | 60 drive 8.6 23 | 62 blackout 0 25 | 80 unhealthy 1 "
     "0"},
    {"a receiver that measures five times a second saw a fast climb as a walk",
     "seed=1930980 hour=14 rate=5 pace=9.8 period=5 delay=4 | 60 climb 1.7 26"},
    {"and a pole that was being tilted as one at rest", "seed=200316 hour=21 rate=5 pace=7.2 | 516 tilt-pole 0.4 12"},
    {"RTK started again with multipath that it had taken for ionosphere",
     "seed=1930463 hour=6.2 distance=2472 phase=0.003 | 204 on-the-fly 0 64"},
    {"a slip on one of six satellites passed for motion, and another one was blamed",
     "seed=1930723 hour=6 code=0.7 pace=12 period=5 | 794 unhealthy 1 0 | 826 slip 5 0"},
    {"searches before the base's restart counted for the ambiguities after it",
     "seed=3000732 rise=-87 code=0.4 phase=0.004 pace=5.7 | 68 base-carried 184 62 | 145 unhealthy 1 0 | 198 "
     "base-restart 0 96"},
    {"a slip that had been found came back when few satellites were left",
     "seed=986 hour=21 | 120 slip 2 0 | 121 base-shade 3 10"},
    {"a silence of the base counted as the time between its epochs, and fewer searches had to agree",
     "seed=3001325 hour=5.4 rise=-74 code=0.6 phase=0.001 pace=6.8 | 60 unhealthy 1 0 | 555 base-restart 0 76"},
    {"a base started again with another position, and its carriers were taken to go on",
     "seed=51 hour=3 rtcm=2 | 198 base-restart 0 20 | 198 base-corrected 4 0 | 500 walk 0 1"},
    {"the same after a start with one satellite",
     "seed=54 hour=18 rtcm=2 | 198 base-restart 0 20 | 198 base-shade 9 25 | 600 walk 0 1"},
    {"a base that was replaced by one with RTCM 3 was taken to be where it had been",
     "seed=51 hour=3 rtcm=2 | 198 base-replaced 6 20 | 500 walk 0 1"},
    {"and one that was moved, until it told its position", "seed=3 position=30 | 182 base-moved 2 30"},
    {"the same soon after another start",
     "seed=1 hour=12 position=30 | 159 base-restart 0 22 | 197 base-moved 4.6 14 | 470 walk 1 10"},
};

TEST(MendedDays, StayMended) {
  for (const auto& [fault, script] : kMendedDays) {
    SCOPED_TRACE(testing::Message() << fault << ": " << script);
    const std::optional<Day> day = ParseDay(script);
    ASSERT_TRUE(day);
    const Judgement judgement = Play(*day);
    EXPECT_EQ(judgement.Of(Fault::WrongFix).epochs, 0) << judgement.Of(Fault::WrongFix).worst << " m";
    EXPECT_EQ(judgement.Of(Fault::FarOff).epochs, 0) << judgement.Of(Fault::FarOff).worst << " m";
  }
}

TEST(MendedDays, APositionIsNoSurerThanItsCodes) {
  for (const char* const script :
       {"seed=7 rate=5 code=0.9 period=30", "seed=63000394 code=0.8 pace=5.9 | 628 on-the-fly 0 8",
        "seed=63000178 code=0.8 | 663 creep 0.2 27 | 673 base-shade 7 38"}) {
    EXPECT_EQ(Play(*ParseDay(script)).Of(Fault::BeyondRms).epochs, 0) << script;
  }
}

}  // namespace
}  // namespace plotvista::test
