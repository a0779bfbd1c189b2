// What goes wrong in the field, on a simulated walk a kilometre from the base.

#include <gtest/gtest.h>

#include "tests/engine/rtk/whole_engine/scoring.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

class RtkRecovery : public SimulatedSite {
 protected:
  /// The second at which things go wrong; the solution has long been fixed.
  static constexpr int kFault = 120;
  static constexpr std::chrono::seconds kFaultTime{kFault};
  static constexpr int kEnd = 240;

  RtkRecovery() { rover_.track = sky::CircleAround(horizon_.Offset({600, 800, 5}), 40, 1); }

  Trial Walk(int seconds = kEnd) const { return SimulatedTrial(sky_, rover_, base_, seconds); }

  /// It was fixed before the fault, is so again from `second` to the end, and no fix is more than 5 cm off.
  static Score ExpectFixedFrom(int second, const Trial& trial) {
    const Score score = trial.Run();
    EXPECT_TRUE(score.FixedThroughout(kFault - 10, kFault)) << "first fixed at " << score.FirstFix().value_or(-1);
    EXPECT_TRUE(score.FixedThroughout(second, static_cast<int>(trial.input.size())))
        << "next fixed at " << score.FirstFix(second).value_or(-1);
    EXPECT_LT(score.Of(true).largestError, 0.05);
    return score;
  }
};

TEST_F(RtkRecovery, ASlipOnOneSatelliteAtEitherStationFlaggedOrNot) {
  for (sky::Station* station : {&rover_, &base_}) {
    for (const auto& [cycles, flagged] : {std::pair(1, false), {-1000, false}, {7, true}}) {
      SCOPED_TRACE(testing::Message() << cycles << " cycles at the " << (station == &base_ ? "base" : "rover"));
      station->faults.slips = {{Prn(1), kFaultTime, static_cast<double>(cycles), flagged}};
      const Score score = ExpectFixedFrom(kFault, Walk(180));
      EXPECT_EQ(score.epochs.at(179).fixedAmbiguities, score.epochs.at(179).satellites);
    }
    station->faults = {};
  }
}

TEST_F(RtkRecovery, SlipsOnAllSatellitesFlaggedOrNot) {
  for (const bool flagged : {true, false}) {
    SCOPED_TRACE(flagged);
    rover_.faults.slips.clear();
    for (int prn = 1; prn <= sky::kGpsSatelliteCount; ++prn) {
      rover_.faults.slips.push_back({prn, kFaultTime, static_cast<double>(prn * prn % 23 - 11), flagged});
    }
    ExpectFixedFrom(kFault + 90, Walk());
  }
}

TEST_F(RtkRecovery, AMillisecondJumpOfEitherClock) {
  rover_.faults.clockJumps = {{kFaultTime, 1e-3}};
  base_.faults.clockJumps = {{kFaultTime + 20s, -1e-3}};
  ExpectFixedFrom(kFault, Walk());
}

TEST_F(RtkRecovery, AMillisecondJumpOfTheCodeAloneAndThenANewSatellite) {
  rover_.faults.clockJumps = {{kFaultTime, 1e-3, true}};
  rover_.faults.outages = {{Prn(2), 0s, kFaultTime + 10s}};
  const Score score = ExpectFixedFrom(kFault, Walk());
  EXPECT_EQ(score.epochs.at(kEnd - 1).fixedAmbiguities, score.epochs.at(kFault).fixedAmbiguities + 1);
}

TEST_F(RtkRecovery, AChangeOfEveryEphemeris) {
  sky_.start = sky::kEphemerisChange - kFaultTime;
  sky_.broadcastError = 1;
  ExpectFixedFrom(kFault, Walk());
}

TEST_F(RtkRecovery, TwentySecondsWithoutTheBaseAndASlipMeanwhile) {
  rover_.faults.slips = {{Prn(0), kFaultTime + 5s, 1, true}};
  base_.faults.slips = {{Prn(3), kFaultTime + 5s, -2, true}};
  Trial trial = Walk();
  for (int second = kFault; second < kFault + 20; ++second) trial.input[second].base.clear();
  ExpectFixedFrom(kFault + 20, trial);
}

TEST_F(RtkRecovery, AnOutageOfTheRoverWhoseFirstEpochAfterwardsIsLost) {
  for (const int seed : {4, 5, 6, 8}) {
    SCOPED_TRACE(seed);
    rover_.seed = 10 + seed;
    rover_.faults.outages = {{sky::kAllSatellites, kFaultTime, kFaultTime + 8s}};
    Trial trial = Walk();
    trial.input[kFault + 8].rover.clear();
    ExpectFixedFrom(kFault + 90, trial);
  }
}

TEST_F(RtkRecovery, FiveMinutesWithoutAnyData) {
  Trial trial = Walk(kEnd + 300);
  for (int second = kFault; second < kFault + 300; ++second) trial.input[second] = {};
  const Score score = ExpectFixedFrom(kFault + 360, trial);
  EXPECT_GT(score.FirstFix(kFault), kFault + 300);
}

TEST_F(RtkRecovery, AnotherBaseStation) {
  Trial trial = Walk();
  const sky::Station other{.track = sky::StandAt(horizon_.Offset({900, 300, -20})), .seed = 3};
  const solve::EngineInput second = SimulateInput(sky_, rover_, other, kEnd, 23);
  std::copy(second.begin() + kFault, second.end(), trial.input.begin() + kFault);
  const Score score = ExpectFixedFrom(kFault + 60, trial);
  EXPECT_GT(score.FirstFix(kFault), kFault);
}

TEST_F(RtkRecovery, TheFixOutlastsMultipathOnTheCodesOfAWalkingRover) {
  constexpr int kSeconds = 500;
  rover_.noise.codeMultipath = 1.2;
  for (const int seed : {1, 2, 3, 4, 5, 6}) {
    SCOPED_TRACE(seed);
    rover_.seed = 10 + seed;
    const Score score = Walk(kSeconds).Run();
    ASSERT_LT(score.FirstFix().value_or(kSeconds), 300);
    EXPECT_TRUE(score.FixedThroughout(*score.FirstFix(), kSeconds));
    EXPECT_EQ(score.WrongFixes(), 0);
  }
}

TEST_F(RtkRecovery, AFixCarriedForwardFollowsThePoleUpAndDown) {
  constexpr int kRaise = 300;
  constexpr int kSeconds = 360;
  for (const double metres : {1.0, -1.0}) {
    SCOPED_TRACE(metres);
    rover_.track = [&, metres](double time) {
      return horizon_.Offset({600, 800, 5 + metres * std::clamp((time - kRaise) / 10, 0.0, 1.0)});
    };
    Trial trial = Walk(kSeconds);
    trial.options.fast = true;
    for (int second = 0; second < kSeconds; ++second) {
      if (second % 10 != 0) trial.input[second].base.clear();
    }
    Score score = trial.Run();
    EXPECT_LT(score.FirstFix().value_or(kRaise), kRaise);
    score.epochs.erase(score.epochs.begin(), score.epochs.lower_bound(kRaise));
    EXPECT_GE(score.Of(true).epochs, 50);
    EXPECT_LT(score.Of(true).largestError, 0.06);
  }
}

TEST_F(RtkRecovery, AClimbOf120MetresAndBackAcrossTheEndOfTheWeekWhileSatellitesRiseAndSet) {
  constexpr int kSeconds = 1300;
  sky_.start = sky::kWeekEnd - 600s;
  rover_.track = sky::WalkAlong({{horizon_.Offset({600, 800, 5})}, {horizon_.Offset({600, 1400, 125})}}, 1, true);
  const Score score = ExpectFixedFrom(kFault, Walk(kSeconds));
  const auto satellites = [](const auto& entry) { return entry.second.satellites; };
  const auto [fewest, most] = std::ranges::minmax_element(score.epochs, {}, satellites);
  EXPECT_LT(fewest->second.satellites, most->second.satellites);
}

}  // namespace
}  // namespace plotvista::test
