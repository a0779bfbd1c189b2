// Recordings that nobody on this project made, with default settings and a mask of 10 degrees.

#include <gtest/gtest.h>

#include "tests/engine/rtk/whole_engine/scoring.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

/// Calls `change` for each observation of the epochs from `from` up to, but not including, `until`.
template <typename Change>
void ChangeEpochs(sky::Recording& recording, int from, int until, Change change) {
  for (int number = from; number < std::min<int>(until, recording.epochs.size()); ++number) {
    std::ranges::for_each(recording.epochs[number].observations, change);
  }
}

int StrongestPrn(const sky::Recording& recording) {
  const auto strength = [](const sky::Observation& observation) { return observation.l1.strength; };
  return std::ranges::max(recording.epochs.front().observations, {}, strength).prn;
}

TEST(RtkOnRecordings, FixesMostEpochsToTheCentimetre) {
  REQUIRE_FIELD_DATA("gnss/simulator-moving", "gnss/static-1m", "gnss/static-3km-30s");
  struct Case {
    const char* set;
    bool stationary;
    int fixedEpochs;
    double horizontalRms;
    double verticalRms;
  };
  const Case cases[] = {
      {"simulator-moving", false, 540, 0.010, 0.020},
      {"static-1m", false, 240, 0.010, 0.020},
      {"static-3km-30s", true, 90, 0.015, 0.025},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.set);
    Trial trial = RecordedTrial(each.set);
    trial.options.stationary = each.stationary;
    const Score score = trial.Run();
    const Figures fixed = score.Of(true);
    EXPECT_GE(fixed.epochs, each.fixedEpochs);
    EXPECT_LE(fixed.horizontalRms, each.horizontalRms);
    EXPECT_LE(fixed.verticalRms, each.verticalRms);
    EXPECT_EQ(score.WrongFixes(), 0);
  }
}

TEST(RtkOnRecordings, ADriveThatIsHardOnOneFrequencyStaysWithinHalfAMetreAndIsNeverWronglyFixed) {
  REQUIRE_FIELD_DATA("gnss/drive-5km");
  const Score score = RecordedTrial("drive-5km").Run();
  EXPECT_GE(score.epochs.size(), 330U);
  EXPECT_LE(score.Of(false).horizontalRms, 0.5);
  EXPECT_EQ(score.WrongFixes(), 0);
}

TEST(PositionsOnRecordings, AreWithinThreeTimesTheirStatedErrors) {
  REQUIRE_FIELD_DATA("gnss/static-1m", "gnss/drive-5km");
  struct Case {
    solve::Mode mode;
    double largestRms;
  };
  for (const char* const set : {"static-1m", "drive-5km"}) {
    for (const auto& [mode, largestRms] :
         {Case{solve::Mode::Autonomous, 3.5}, {solve::Mode::Dgps, 1.2}, {solve::Mode::Rtk, 0.7}}) {
      SCOPED_TRACE(testing::Message() << set << " in mode " << static_cast<int>(mode));
      Trial trial = RecordedTrial(set);
      trial.options.mode = mode;
      if (mode == solve::Mode::Autonomous) {
        for (solve::EpochBytes& epoch : trial.input) epoch.base.clear();
      }
      const Score score = trial.Run();
      EXPECT_GE(score.epochs.size(), 280U);
      for (const auto& [number, epoch] : score.epochs) {
        ASSERT_LE(epoch.horizontal, 3 * epoch.hrms) << number;
        ASSERT_LE(epoch.vertical, 3 * epoch.vrms) << number;
      }
      const ScoredEpoch& last = score.epochs.rbegin()->second;
      EXPECT_LE(std::max(last.hrms, last.vrms), largestRms);
    }
  }
}

TEST(RtkOnRecordings, FixesRightlyWhereverItStartsButNotBeforeTheSearchesHaveAgreed) {
  REQUIRE_FIELD_DATA("gnss/static-1m", "gnss/static-3km-30s");
  for (const auto& [set, fewestFloat] : {std::pair("static-1m", 5), {"static-3km-30s", 2}}) {
    for (int start = 0; start <= 80; start += 20) {
      SCOPED_TRACE(testing::Message() << set << " from epoch " << start);
      const Score score = RecordedTrial(set, [&](sky::Recording& rover) {
                            rover.epochs.erase(rover.epochs.begin(), rover.epochs.begin() + start);
                          }).Run();
      ASSERT_TRUE(score.FirstFix());
      EXPECT_GE(*score.FirstFix(), score.epochs.begin()->first + fewestFloat);
      EXPECT_EQ(score.WrongFixes(), 0);
    }
  }
}

TEST(RtkOnRecordings, TheFixOutlastsEpochsThatAreMissingFromTheFile) {
  REQUIRE_FIELD_DATA("gnss/static-1m");
  constexpr int kFirstGap = 60;
  for (const int lost : {2, 5, 14}) {
    SCOPED_TRACE(lost);
    const Score score = RecordedTrial("static-1m", [&](sky::Recording& rover) {
                          for (int gap = 240; gap >= kFirstGap; gap -= 30) {
                            const auto first = rover.epochs.begin() + gap;
                            rover.epochs.erase(first, first + lost);
                          }
                        }).Run();
    EXPECT_TRUE(score.FixedThroughout(kFirstGap - 1, 301 - 7 * lost));
    EXPECT_LT(score.Of(true).largestError, 0.015);
  }
}

TEST(RtkOnRecordings, AnUnflaggedSlipOfOneCycleCostsOnlyItsSatelliteAndOnlyForSixEpochs) {
  REQUIRE_FIELD_DATA("gnss/static-1m");
  constexpr int kSlip = 100;
  const Score score = RecordedTrial("static-1m", [](sky::Recording& rover) {
                        ChangeEpochs(rover, kSlip, INT_MAX, [prn = StrongestPrn(rover)](sky::Observation& observation) {
                          if (observation.prn == prn) observation.l1.phase += 1;
                        });
                      }).Run();
  EXPECT_TRUE(score.FixedThroughout(kSlip - 1, 301));
  EXPECT_LT(score.Of(true).largestError, 0.015);
  const int before = score.epochs.at(kSlip - 1).fixedAmbiguities;
  EXPECT_EQ(score.epochs.at(kSlip + 5).fixedAmbiguities, before - 1);
  EXPECT_EQ(score.epochs.at(kSlip + 6).fixedAmbiguities, before);
}

TEST(RtkOnRecordings, TheFixReturnsAfterAllSignalsWereWeak) {
  REQUIRE_FIELD_DATA("gnss/static-1m");
  const Score score =
      RecordedTrial("static-1m", [](sky::Recording& rover) {
        ChangeEpochs(rover, 100, 103, [](sky::Observation& observation) { observation.l1.strength = 30; });
      }).Run();
  EXPECT_GT(score.FirstFix(100), 102);
  EXPECT_TRUE(score.FixedThroughout(130, 301));
  EXPECT_EQ(score.WrongFixes(), 0);
}

}  // namespace
}  // namespace plotvista::test
