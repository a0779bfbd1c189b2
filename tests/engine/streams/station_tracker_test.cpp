// The tables of `station_tracker.h`, by what a station sends and what the RTK core then gets.

#include <gtest/gtest.h>

#include <map>

#include "base/text.h"
#include "tests/support/engine_rig/engine_rig.h"
#include "tests/support/transmitter/transmitter.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using engine::BaseEpoch;
using engine::BaseSatellite;

/// What happens, one word at a time:
///
///   rtcm2, rtcm3   so the station sends from its next start on
///   at:M           it starts, M metres north of its mark
///   sees:N         from now on it has N satellites at most
///   loses          and tells in each epoch that it has lost all their carriers
///   tell:M         its next epoch comes with the position M metres north of the mark
///   send:S, off:S  it sends, or is silent, for so many seconds
///   =M             since the last such word the RTK core got an epoch, reduced for M metres north of the mark;
///   none           it got none
///   held, lost     between the last two such words all carriers went on, or all were lost
struct Situation {
  const char* name;
  const char* story;
};

const Situation kSituations[] = {
    {"Corrected", "at:0 tell:0 send:3 =0 tell:4 send:3 =4 held"},
    {"SetUpCloseBy", "at:0 tell:0 send:3 =0 off:20 at:4 tell:4 send:3 =4 lost"},
    {"SetUpCloseByInRtcm2", "rtcm2 at:0 send:30 tell:0 send:3 =0 off:20 at:4 tell:4 send:3 =4 lost"},
    {"SetUpCloseByAndToldLater", "at:0 tell:0 send:3 =0 off:20 at:4 send:9 none tell:4 send:3 =4 lost"},
    {"StartedAgainAndNotTold", "at:0 tell:0 send:3 =0 off:20 at:0 send:30 none send:3 =0 lost"},
    {"StartedAgainTwice", "at:0 tell:0 send:3 =0 off:20 at:0 send:9 off:15 at:4 send:30 none tell:4 send:3 =4 lost"},
    {"StartedAgainWithOneSatellite",
     "rtcm2 at:0 send:30 tell:0 send:3 =0 off:20 at:0 sees:1 tell:0 send:9 sees:9 send:3 =0 lost"},
    {"HoldsNoCarrier", "at:0 tell:0 send:9 =0 loses send:3 =0 lost off:9 send:32 =0 send:3 =0"},
    {"HoldsNoCarrierInRtcm2", "rtcm2 at:0 send:30 tell:0 send:9 =0 loses send:3 =0 send:3 =0 lost"},
    {"CarriedFarAway", "at:0 tell:0 send:3 =0 off:20 at:400 tell:0 send:3 none tell:400 send:3 =400"},
    {"CarriedFarAwayAndNotTold", "at:0 tell:0 send:3 =0 off:20 at:400 send:40 none tell:400 send:3 =400"},
    {"SilentForLong", "at:0 tell:0 send:3 =0 off:260 at:0 send:3 none tell:0 send:3 =0"},
    {"ReplacedByOneWithRtcm3",
     "rtcm2 at:0 send:30 tell:0 send:3 =0 off:20 rtcm3 at:0.3 send:30 tell:0.3 send:3 =0.3 lost"},
};

class KnownStation : public testing::TestWithParam<Situation> {
 protected:
  KnownStation() { Pass(20); }

  void Do(std::string_view word) {
    const std::size_t end = std::min(word.find_first_of(":="), word.size());
    const double number = ParseNumber<double>(word.substr(std::min(end + 1, word.size()))).value_or(0);
    const std::map<std::string_view, std::function<void()>> verbs{
        {"rtcm2", [&] { rtcm2_ = true; }},
        {"rtcm3", [&] { rtcm2_ = false; }},
        {"at", [&] { Start(number); }},
        {"sees", [&] { satellites_ = static_cast<std::size_t>(number); }},
        {"loses", [&] { loses_ = true; }},
        {"tell", [&] { told_ = North(number); }},
        {"send", [&] { Pass(static_cast<int>(number), true); }},
        {"off", [&] { Pass(static_cast<int>(number)); }},
        {"", [&] { ExpectReducedFor(North(number)); }},
        {"none", [&] { EXPECT_FALSE(got_); }},
        {"held", [&] { EXPECT_EQ(CountLost(), 0); }},
        {"lost", [&] { EXPECT_EQ(CountLost(), checked_->satellites.Count()); }},
    };
    verbs.at(word.substr(0, end))();
  }

 private:
  static sky::Ecef North(double metres) { return sky::Horizon(sky::PlaceAt(48, 11, 500)).Offset({0, metres, 0}); }

  void Start(double metres) {
    base_.track = sky::StandAt(North(metres));
    ++base_.seed;
    transmitter_.emplace(Transmitter::Habits{.rtcm2 = rtcm2_, .positionEvery = 2});
    transmitter_->Start(now_ - 1s);
  }

  void Pass(int seconds, bool sends = false) {
    for (; seconds > 0; --seconds, now_ += 1s) {
      rig_.Feed(sky_.Observe(rover_, now_), {.navigation = sky_.Broadcast(now_)});
      if (sends) Send();
    }
  }

  void Send() {
    sky::Epoch epoch = sky_.Observe(base_, now_);
    epoch.observations.resize(std::min(epoch.observations.size(), satellites_));
    for (sky::Observation& observation : epoch.observations) observation.l1.lossOfLock |= loses_;
    const int second = told_ ? 0 : 1;
    rig_.corrections.Push(transmitter_->Send(second, epoch, sky_.Broadcast(now_), told_.value_or(sky::Ecef())));
    told_.reset();
    for (BaseEpoch base; rig_.source->HasWork(engine::EpochReader::Main); rig_.source->PopEarliest()) {
      if (rig_.source->CopyBaseFront(base)) got_ = base;
    }
  }

  void ExpectReducedFor(sky::Ecef position) {
    ASSERT_TRUE(got_);
    EXPECT_LT(sky::Length(ToEcef(got_->stationPosition) - position), 0.001);
    before_ = std::exchange(checked_, std::exchange(got_, std::nullopt));
  }

  int CountLost() const {
    return static_cast<int>(std::ranges::count_if(checked_->satellites, [&](const BaseSatellite& satellite) {
      return satellite.signal.l1.slipCount != before_->satellites[satellite.sv].signal.l1.slipCount;
    }));
  }

  sky::SimulatedSky sky_;
  sky::Instant now_ = sky_.start;
  sky::Station rover_{.track = sky::StandAt(North(-900)), .noise = sky::kNoNoise};
  sky::Station base_{.noise = sky::kNoNoise};
  EngineRig rig_;
  bool rtcm2_ = false;
  std::optional<Transmitter> transmitter_;
  std::size_t satellites_ = 9;
  bool loses_ = false;
  std::optional<sky::Ecef> told_;
  std::optional<BaseEpoch> got_, checked_, before_;
};

TEST_P(KnownStation, FollowsFromWhatItSends) {
  std::string done;
  for (const std::string_view word : Split(GetParam().story, ' ')) {
    done.append(" ").append(word);
    SCOPED_TRACE(done);
    ASSERT_NO_FATAL_FAILURE(Do(word));
  }
}

INSTANTIATE_TEST_SUITE_P(, KnownStation, testing::ValuesIn(kSituations),
                         [](const auto& test) { return std::string(test.param.name); });

}  // namespace
}  // namespace plotvista::test
