#include <gmock/gmock.h>
#include <sys/resource.h>

#include <condition_variable>

#include "base/angles.h"
#include "engine/host/device_files.h"
#include "tests/engine/host/simulated_survey.h"
#include "tests/support/heap/allocation_count.h"
#include "tests/support/temp_folder.h"

namespace plotvista::engine {
namespace {

using namespace std::chrono_literals;
using test::IsFixed;
using testing::HasSubstr;

class Engine : public testing::Test {
 protected:
  Engine() {
    solutions_.reserve(1000);
    engine_.SetSolutionCallback([this](const SolutionRecord& solution) { solutions_.push_back(solution); });
  }

  void Feed(std::span<const solve::EpochBytes> input) {
    for (const solve::EpochBytes& epoch : input) solve::Feed(engine_, epoch.rover, epoch.base);
  }

  test::SimulatedSurvey survey_;
  test::TempFolder device_;
  Volumes volumes_{device_.Path()};
  ManualClock clock_;
  std::vector<SolutionRecord> solutions_;
  PositioningEngine engine_{clock_, DeviceFileReader(volumes_), Scheduling::LockStep};
};

TEST_F(Engine, TracksAWalkerInRealTimeOverALateLinkAtEitherRate) {
  constexpr double kRadius = 40;
  constexpr double kSpeed = 1.5;
  constexpr int kDelay = 2;
  survey_.rover.track = sky::CircleAround(survey_.kSite, kRadius, kSpeed);
  for (const int rate : {1, 5}) {
    const sky::Millis interval = 1000ms / rate;
    const solve::EngineInput input = survey_.Input(120 * rate, 17, interval);
    solutions_.clear();
    engine_.Start();
    for (int epoch = 0; epoch < std::ssize(input); ++epoch) {
      solve::Feed(engine_, input[epoch].rover, epoch < kDelay * rate ? Bytes() : input[epoch - kDelay * rate].base);
    }
    engine_.Stop();

    for (std::size_t i = 1; i < solutions_.size(); ++i) {
      const SolutionRecord& solution = solutions_[i];
      const double second = sky::InSeconds(survey_.TimeOf(solution) - survey_.sky.start);
      SCOPED_TRACE(testing::Message() << second << " s at " << rate << " Hz");
      ASSERT_EQ(survey_.TimeOf(solution), survey_.TimeOf(solutions_[i - 1]) + interval);
      if (second < 60) continue;
      EXPECT_TRUE(IsFixed(solution));
      EXPECT_LT(survey_.ErrorOf(solution), 0.05);
      EXPECT_NEAR(solution.baseCorrAge, second - std::ceil(second - 1) + kDelay, 1e-6);
      EXPECT_NEAR(solution.speedOverGround, kSpeed, 0.05 * rate);
      EXPECT_NEAR(WrapToPi(solution.courseOverGround - kHalfPi - second * kSpeed / kRadius), 0, ToRadians(2 * rate));
      EXPECT_GT(solution.posRmsV, std::max(solution.posRmsN, solution.posRmsE));
    }
    EXPECT_EQ(survey_.SecondOf(solutions_.back()), 119);
  }
}

TEST_F(Engine, FallsBackStepByStepWhenTheLinkIsLost) {
  solve::EngineInput input = survey_.Input(260);
  for (int epoch = 60; epoch < 200; ++epoch) input[epoch].base.clear();
  engine_.Start();
  Feed(input);
  std::vector<SolutionIndicator> stages;
  for (const SolutionRecord& solution : solutions_) {
    EXPECT_LT(survey_.ErrorOf(solution), IsFixed(solution) ? 0.1 : 5) << survey_.SecondOf(solution);
    if (survey_.SecondOf(solution) >= 59) stages.push_back(solution.posSolIndicator);
  }
  stages.erase(std::unique(stages.begin(), stages.end()), stages.end());
  using enum SolutionIndicator;
  ASSERT_GT(stages.size(), 4U);
  EXPECT_THAT(std::vector(stages.begin(), stages.begin() + 4),
              testing::ElementsAre(RtkFixed, RtkFloat, Differential, Autonomous));
  EXPECT_EQ(stages.back(), RtkFixed);
}

TEST_F(Engine, StaysAutonomousWhileTheBaseDoesNotKnowWhereItIs) {
  solve::EngineInput input = survey_.Input(60);
  sky::BaseStationEncoder station({}, 17);
  for (int epoch = 0; epoch < 60; ++epoch) {
    const sky::Instant time = survey_.sky.start + std::chrono::seconds(epoch);
    input[epoch].base = station.Encode(survey_.sky.Observe(survey_.base, time), survey_.sky.Broadcast(time));
  }
  engine_.Start();
  Feed(input);
  ASSERT_GT(solutions_.size(), 40U);
  for (const SolutionRecord& solution : solutions_) {
    ASSERT_EQ(solution.posSolIndicator, SolutionIndicator::Autonomous) << survey_.SecondOf(solution);
    ASSERT_LT(survey_.ErrorOf(solution), 10) << survey_.SecondOf(solution);
  }
}

TEST_F(Engine, FixesAgainstAnotherEngineAtEveryPeriod) {
  const solve::EngineInput rover = survey_.Input(300);
  const solve::EngineInput base = solve::EncodeInput(survey_.sky.Record(survey_.base, 300));
  for (const auto& [asked, period] : {std::pair(0, 1), {2, 2}, {3, 5}, {6, 10}, {99, 15}}) {
    SCOPED_TRACE(period);
    solve::EngineInput input = rover;
    Bytes sent;
    PositioningEngine station(clock_, {}, Scheduling::LockStep);
    station.SetRtcm3Callback([&](ByteSpan bytes) { sent.insert(sent.end(), bytes.begin(), bytes.end()); });
    station.ChangePos(test::ToVector3(survey_.kBase));
    station.ChangeID(42);
    station.Change1002Per(asked);
    station.Start();
    station.StartRtcm3Base();
    for (std::size_t epoch = 0; epoch < input.size(); ++epoch) {
      solve::Feed(station, base[epoch].rover, {});
      input[epoch].base = std::exchange(sent, {});
    }
    const std::vector<SolutionRecord> solutions = solve::Solve(input, {});
    ASSERT_GT(solutions.size(), 2U);
    EXPECT_EQ(solutions.back().tow - solutions[solutions.size() - 2].tow, period);
    EXPECT_EQ(solutions.back().baseId, "0042");
    EXPECT_TRUE(IsFixed(solutions.back()));
    EXPECT_LT(survey_.ErrorOf(solutions.back()), 0.02);
  }
}

TEST_F(Engine, RepeatsBitForBitInAnyChunking) {
  const solve::EngineInput input = survey_.Input(80);
  const std::vector<SolutionRecord> whole = solve::Solve(input, {});
  engine_.Start();
  solve::Configure(engine_, {});
  for (const solve::EpochBytes& epoch : input) {
    for (const std::uint8_t& byte : epoch.rover) engine_.WriteRoverData({&byte, 1});
    for (const std::uint8_t& byte : epoch.base) engine_.WriteBaseData({&byte, 1});
    engine_.RunUntilIdle();
  }
  ASSERT_GT(whole.size(), 60U);
  EXPECT_TRUE(std::ranges::equal(whole, solutions_, [](const SolutionRecord& a, const SolutionRecord& b) {
    return a.position == b.position && a.covariance == b.covariance && a.ambigRatio == b.ambigRatio;
  }));
}

TEST_F(Engine, AllocatesNothingOnceStarted) {
  survey_.rover.faults.slips = {{.prn = sky::kAllSatellites, .at = 60s, .flagged = true}};
  const solve::EngineInput input = survey_.Input(150);
  std::size_t bytesSent = 0;
  engine_.SetRtcm3Callback([&](ByteSpan bytes) { bytesSent += bytes.size(); });
  ASSERT_TRUE(engine_.OpenLog(device_ / "engine.log"));
  const std::size_t beforeStart = test::AllocationCount();
  engine_.Start();
  engine_.StartRtcm3Base();

  const std::size_t started = test::AllocationCount();
  Feed(std::span(input).first(100));
  engine_.RequestReset();
  Feed(std::span(input).subspan(100));
  EXPECT_EQ(test::AllocationCount(), started);
  EXPECT_GT(started, beforeStart);
  EXPECT_GT(bytesSent, 0U);
  EXPECT_TRUE(IsFixed(solutions_.back()));
}

TEST_F(Engine, ReadsItsFilesAtEachStartAndLetsSettersOverrideThem) {
  const solve::EngineInput input = survey_.Input(60);
  const auto satellitesAfter = [&](int from, int count) {
    Feed(std::span(input).subspan(from, count));
    return solutions_.back().numSvUsed;
  };
  engine_.Start();
  const int all = satellitesAfter(0, 30);
  engine_.Stop();

  test::WriteText(device_ / "Temp/DATA.IN", "'Main.ini' file name : \"\\SD Card\\site.ini\"\n");
  test::WriteText(device_ / "Temp/kfp.ini", "");
  test::WriteText(device_ / "SD Card/site.ini", "Elevation cut-off angle, degrees : 25\n");
  engine_.Start();
  EXPECT_LT(satellitesAfter(30, 10), all);
  engine_.SetPem(5);
  EXPECT_EQ(satellitesAfter(40, 10), all);

  const ReadTextFile read = DeviceFileReader(volumes_);
  for (const char* path : {R"(\Temp\..\SD Card\site.ini)", R"(\Temp\../SD Card/site.ini)", "site.ini", R"(\Temp)"}) {
    EXPECT_FALSE(read(path)) << path;
  }
}

TEST_F(Engine, AsksForARestartWhenTheRangesAreImpossible) {
  survey_.rover.faults.codeErrors = {{.span = {.from = 20s}, .metres = 2e7}};
  const solve::EngineInput input = survey_.Input(30);
  engine_.Start();
  Feed(std::span(input).first(29));
  EXPECT_FALSE(engine_.NmsCheck());
  Feed(std::span(input).last(1));
  EXPECT_TRUE(engine_.NmsCheck());
}

TEST_F(Engine, ProposesTheSbasCommandOfItsMode) {
  EXPECT_EQ(engine_.GetCurrentSbasMode(), SbasMode::ByCorrections);
  engine_.SetCurrentSbasMode(SbasMode::ByEphemerides);
  EXPECT_EQ(engine_.GetCurrentSbasMode(), SbasMode::ByEphemerides);
  for (int solution = 0; solution < 60; ++solution) engine_.SbasMonitorTick();
  EXPECT_EQ(engine_.TakeSbasCommand(), "$DIRAD,SBA,AUT,EPH\r\n");
}

TEST_F(Engine, LogsItsInputSettingsAndSolutions) {
  const solve::EngineInput input = survey_.Input(21);
  engine_.Start();
  Feed(std::span(input).first(20));
  EXPECT_FALSE(engine_.OpenLog(device_ / "missing/engine.log"));
  ASSERT_TRUE(engine_.OpenLog(device_ / "engine.log"));
  engine_.SetLogChannels({.roverBytes = false});
  engine_.SetUnifixMode(UnifixMode::DgpsOnly);
  Feed(std::span(input).last(1));
  engine_.CloseLog();

  const std::string log = test::ReadText(device_ / "engine.log");
  for (const char* text : {"PP: SetUnifixMode: 3\n", "$DUROV,POS,", "$DUROV,KST,", "$GPGSU,", "\n## 604750.00 "}) {
    EXPECT_THAT(log, HasSubstr(text));
  }
  EXPECT_THAT(log, HasSubstr(std::string(AsText(input.back().base))));
  EXPECT_THAT(log, testing::Not(HasSubstr("$DUROV,MCA,")));
}

/// Lets a test wait for what a callback reports from another thread.
class Progress {
 public:
  void Reach(int epoch) {
    const std::lock_guard lock(mutex_);
    reached_ = std::max(reached_, epoch);
    changed_.notify_all();
  }

  bool WaitFor(int epoch) {
    std::unique_lock lock(mutex_);
    return changed_.wait_for(lock, 60s, [&] { return reached_ >= epoch; });
  }

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  int reached_ = -1;
};

TEST(EngineThreads, ABaseAndARoverFixWhileTheApplicationSteersThem) {
  constexpr int kEpochs = 120;
  constexpr int kWarmedUp = 15;
  const test::SimulatedSurvey survey;
  const solve::EngineInput roverInput = survey.Input(kEpochs);
  const solve::EngineInput baseInput = solve::EncodeInput(survey.sky.Record(survey.base, kEpochs));
  const test::TempFolder folder;
  const SystemClock clock;
  Progress solved, sent;
  SolutionRecord last;
  std::atomic<int> stationEpoch = 0;

  PositioningEngine rover(clock);
  rover.SetSolutionCallback([&](const SolutionRecord& solution) {
    if (rover.SbasMonitorTick()) rover.TakeSbasCommand();
    EXPECT_FALSE(rover.NmsCheck());
    if (solution.posSolIndicator >= SolutionIndicator::RtkFloat) last = solution;
    solved.Reach(survey.SecondOf(solution));
  });
  PositioningEngine station(clock);
  station.SetRtcm3Callback([&](ByteSpan bytes) {
    rover.WriteBaseData(bytes);
    sent.Reach(stationEpoch);
  });
  station.ChangePos(test::ToVector3(survey.kBase));
  ASSERT_TRUE(rover.OpenLog(folder / "rover.log"));
  rover.Start();
  station.Start();
  station.StartRtcm3Base();

  for (int epoch = 0; epoch < kEpochs; ++epoch) {
    if (epoch == 40) solve::Configure(rover, {});
    stationEpoch = epoch;
    rover.WriteRoverData(roverInput[epoch].rover);
    station.WriteRoverData(baseInput[epoch].rover);
    rover.SetPem(5);
    station.ChangeAntName("ANTENNA");
    if (epoch >= kWarmedUp) {
      ASSERT_TRUE(sent.WaitFor(epoch) && solved.WaitFor(epoch)) << epoch;
    }
  }
  rover.Stop();
  EXPECT_TRUE(IsFixed(last));
  EXPECT_LT(survey.ErrorOf(last), 0.03);
}

/// A thread that polls either uses the processor or wakes up again and again.
bool StaysQuietFor(std::chrono::milliseconds spell) {
  rusage before{}, after{};
  getrusage(RUSAGE_SELF, &before);
  const std::clock_t cpuBefore = std::clock();
  std::this_thread::sleep_for(spell);
  getrusage(RUSAGE_SELF, &after);
  return std::clock() - cpuBefore < CLOCKS_PER_SEC / 200 && after.ru_nvcsw - before.ru_nvcsw < 10;
}

TEST(EngineThreads, SleepWhileIdleAndStopAtOnce) {
  const solve::EngineInput input = test::SimulatedSurvey().Input(40);
  const ManualClock clock;
  std::atomic<bool> stopped = false;
  PositioningEngine engine(clock);
  engine.SetSolutionCallback([&](const SolutionRecord&) { EXPECT_FALSE(stopped); });
  engine.Stop();
  engine.Start();
  engine.StartRtcm3Base();

  // The first spells may still see the threads start.
  bool quiet = false;
  for (int spell = 0; spell < 20 && !quiet; ++spell) quiet = StaysQuietFor(200ms);
  EXPECT_TRUE(quiet);

  // The clock stands still, so a stop that waited for any time to pass would hang.
  for (const solve::EpochBytes& epoch : input) {
    stopped = false;
    engine.Start();
    engine.StartRtcm3Base();
    engine.WriteRoverData(epoch.rover);
    engine.WriteBaseData(epoch.base);
    engine.StopRtcm3Base();
    engine.Stop();
    stopped = true;
  }
}

}  // namespace
}  // namespace plotvista::engine
