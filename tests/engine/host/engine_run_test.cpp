#include "engine/host/engine_run.h"

#include <gmock/gmock.h>

#include "engine/host/monitors/sbas_monitor.h"
#include "tests/engine/host/simulated_survey.h"
#include "tests/support/device/test_device.h"

namespace plotvista::engine {
namespace {

using test::IsFixed;
using testing::ElementsAre;

/// One run in lock-step, which delivers each RTK result and keeps its whole log.
class EngineLoop : public testing::Test {
 protected:
  EngineLoop() {
    shared_.fastRtkOutput = false;
    shared_.pvtMode = PvtMode::RtkOnly;
  }

  /// Feeds the epochs up to but without `end`, the first time to a new run.
  void RunTo(int end) {
    if (!run_) {
      run_ = std::make_unique<EngineRun>(
          EngineLinks{rover_, corrections_, *source_, shared_, monitor_, clock_, log_.Log()}, configuration_,
          [this](const SolutionRecord& solution) {
            const int second = survey_.SecondOf(solution);
            solutions_[second] = solution;
            lastSolved_ = second;
          });
    }
    for (; next_ < end; ++next_) {
      const std::size_t logged = log_.Text().size();
      rover_.WritePrimary(input_.at(next_).rover);
      corrections_.WritePrimary(input_.at(next_).base);
      run_->RunUntilIdle();
      logOfEpoch_[next_] = log_.Text().substr(logged);
    }
  }

  std::vector<int> EpochsThatLog(std::string_view text) const {
    std::vector<int> epochs;
    for (const auto& [epoch, lines] : logOfEpoch_) {
      if (lines.find(text) != std::string::npos) epochs.push_back(epoch);
    }
    return epochs;
  }

  test::SimulatedSurvey survey_;
  solve::EngineInput input_ = survey_.Input(100);
  EngineConfiguration configuration_;
  int next_ = 0;
  std::map<int, SolutionRecord> solutions_;
  std::atomic<int> lastSolved_ = -1;
  std::map<int, std::string> logOfEpoch_;

  test::CapturedLog log_;
  ManualClock clock_;
  EngineSharedSettings shared_;
  EngineInputRing rover_{{}, LogChannel::RoverBytes};
  EngineInputRing corrections_{{}, LogChannel::CorrectionBytes};
  SbasMonitor monitor_;
  std::unique_ptr<RawDataSource> source_ = std::make_unique<RawDataSource>(shared_);
  std::unique_ptr<EngineRun> run_;
};

TEST_F(EngineLoop, ResetsOncePerPeriodFromTheFirstEpoch) {
  configuration_.ppTst.autoResetMode = 3;
  configuration_.ppTst.autoResetInterval = 35;
  RunTo(100);
  const int first = solutions_.begin()->first;
  // The base's epochs count from the first that could be decoded, which may precede the rover's warm-up.
  const std::vector<int> resets = EpochsThatLog("AUTO_RESET_MESSAGE");
  ASSERT_EQ(resets.size(), 2U);
  EXPECT_THAT(resets[0], testing::AllOf(testing::Gt(35), testing::Le(first + 35)));
  EXPECT_EQ(resets[1], resets[0] + 35);
  EXPECT_EQ(EpochsThatLog("RESET TYPE: 2"), resets);
}

TEST_F(EngineLoop, StartsAfreshWithAnotherBaseStation) {
  survey_.base = {.track = sky::StandAt(sky::Horizon(survey_.kBase).Offset({0, 400, 0})), .seed = 3};
  std::ranges::copy(std::span<const solve::EpochBytes>(survey_.Input(100, 23)).subspan(50), input_.begin() + 50);
  RunTo(100);
  EXPECT_THAT(EpochsThatLog("RESET Kesta due to baseId change: 17 -> 23"), ElementsAre(50));
  EXPECT_THAT(EpochsThatLog("RESET TYPE: 7"), ElementsAre(50));
  EXPECT_EQ(solutions_[99].baseId, "0023");
  EXPECT_TRUE(IsFixed(solutions_[99]));
  for (const auto& [epoch, solution] : solutions_)
    EXPECT_LT(survey_.ErrorOf(solution), IsFixed(solution) ? 0.05 : 3) << epoch;
}

TEST_F(EngineLoop, StartsFromAKnownPointUntilTheNextReset) {
  configuration_.main.kinematicsModel = 0;
  RunTo(40);
  const sky::Geodetic site = sky::ToGeodetic(survey_.kSite);
  shared_.SetAfp(0);
  shared_.SetKpi({site.latitude, site.longitude, site.height, {0.002, 0.002, 0.002}});
  RunTo(50);
  shared_.RequestReset();
  RunTo(60);
  EXPECT_THAT(EpochsThatLog("RESET TYPE: 9"), ElementsAre(40));
  EXPECT_THAT(EpochsThatLog("RESET TYPE: 2"), ElementsAre(50));
  EXPECT_LT(survey_.ErrorOf(solutions_[40]), 0.01);
  EXPECT_GT(survey_.ErrorOf(solutions_[50]), 0.05);
  EXPECT_FALSE(IsFixed(solutions_[59]));
}

TEST_F(EngineLoop, AWalkCountsThatEndedBeforeTheRoverWasDeclaredAtRest) {
  constexpr int kPeriod = 15;
  const sky::Ecef end = sky::Horizon(survey_.kSite).Offset({0, 99, 0});
  survey_.rover.track = sky::WalkAlong({{survey_.kSite}, {end}}, 1.5);
  input_ = survey_.Input(100);
  for (int epoch = 0; epoch < 100; ++epoch) {
    if (epoch % kPeriod != 0) input_[epoch].base.clear();
  }
  RunTo(68);
  shared_.SetDynamic(static_cast<int>(DynamicsModel::Static));
  RunTo(100);
  EXPECT_LT(survey_.ErrorOf(solutions_.at(75)), 1);
  EXPECT_LT(survey_.ErrorOf(solutions_.at(90)), 1);
}

TEST_F(EngineLoop, ProcessesOnlyTheConfiguredInterval) {
  configuration_.dataIn.epochInterval = 5;
  RunTo(41);
  EXPECT_THAT(EpochsThatLog("\n## "), ElementsAre(10, 15, 20, 25, 30, 35, 40));
}

TEST_F(EngineLoop, SimulatesASlowLinkWithDropouts) {
  configuration_.ppTst = {.fastRtk = true, .latency = 2, .decimation = 5, .dropoutPeriod = 20, .dropoutInterval = 6};
  RunTo(60);
  // The periods begin at epochs 10, 30 and 50.
  EXPECT_THAT(EpochsThatLog("\n## "), ElementsAre(22, 27, 42, 47));
  EXPECT_TRUE(solutions_.contains(45));
}

TEST_F(EngineLoop, AMovingRoverIsNotStaticWhileOnlyTheBaseIsHeard) {
  configuration_.extra[Extra::StaticSwitchEpochs] = 3;
  configuration_.extra[Extra::StaticSwitchSpeed] = 0.5;
  const sky::Ecef end = sky::Horizon(survey_.kSite).Offset({0, 100, 0});
  survey_.rover.track = sky::WalkAlong({{survey_.kSite}, {end}}, 2);
  input_ = survey_.Input(60);
  for (int epoch = 30; epoch < 36; ++epoch) input_[epoch].rover.clear();
  RunTo(60);
  EXPECT_THAT(EpochsThatLog("DYN: 0"), ElementsAre(testing::AllOf(testing::Ge(52), testing::Le(54))));
}

TEST_F(EngineLoop, ANewRunWaitsForTheBasesCoordinates) {
  RunTo(40);
  run_.reset();
  EXPECT_THAT(log_.Text(), testing::HasSubstr("PhaseCenterOffset:   0.0000 [meters]"));
  constexpr int kCoordinateFrameSize = 25;
  for (int epoch = 40; epoch < 45; ++epoch) {
    Bytes& base = input_[epoch].base;
    base.erase(base.begin(), base.begin() + kCoordinateFrameSize);
  }
  solutions_.clear();
  RunTo(50);
  EXPECT_EQ(solutions_.begin()->first, 45);
  EXPECT_LT(survey_.ErrorOf(solutions_[45]), 3);
}

TEST_F(EngineLoop, GivesTheCoreRoverEpochsAloneInRoverOnlyMode) {
  configuration_.ppTst.roverOnly = true;
  input_[20].rover.clear();
  RunTo(23);
  EXPECT_THAT(EpochsThatLog("NO ROVER"), testing::Contains(21));
  EXPECT_THAT(EpochsThatLog("ProcEpochTime"), testing::IsSupersetOf({19, 21, 22}));
  EXPECT_FALSE(solutions_.at(22).valid) << "without the base's observations there is no baseline";
}

using EngineLoopThreads = EngineLoop;

/// As after a pause of the computer, or from a line that delivers in lumps.
TEST_F(EngineLoopThreads, EpochsThatArriveTogetherKeepTheirFix) {
  constexpr int kFixed = 60;
  constexpr int kTogether = 4;
  shared_.fastRtkOutput = true;
  shared_.pvtMode = PvtMode::Best;
  RunTo(kFixed);
  run_->StartThreads();
  for (int end = kFixed + kTogether; end <= 100; end += kTogether) {
    for (; next_ < end; ++next_) {
      rover_.WritePrimary(input_[next_].rover);
      corrections_.WritePrimary(input_[next_].base);
    }
    const int time = sky::MillisecondsOfWeek(survey_.sky.start + std::chrono::seconds(end - 1)) / 1000;
    ASSERT_TRUE(test::Eventually([&] {
      return lastSolved_ == end - 1 && shared_.baseTime == time && !source_->HasWork(EpochReader::Main);
    })) << end;
  }
  run_.reset();
  for (int epoch = kFixed; epoch < 100; ++epoch) EXPECT_TRUE(IsFixed(solutions_[epoch])) << epoch;
}

}  // namespace
}  // namespace plotvista::engine
