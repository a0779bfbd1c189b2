// What base stations send, and when, as the rover's user meets it: with the solutions that reach the screen.

#include <gtest/gtest.h>

#include "tests/engine/rtk/whole_engine/scoring.h"
#include "tests/support/transmitter/transmitter.h"
#include "tools/sky/seeded_noise.h"

namespace plotvista::test {
namespace {

constexpr std::size_t kPositionFrame = 25;

class BaseStations : public SimulatedSite {
 protected:
  BaseStations() { rover_.track = sky::StandAt(horizon_.Offset({600, 800, 5})); }

  Trial StandBesideIt(int seconds) const {
    Trial trial = SimulatedTrial(sky_, rover_, base_, seconds);
    trial.options.fast = true;
    return trial;
  }

  /// Another station, this far north of the usual base, sends from `from` on. `compose` makes each second's bytes of
  /// its position and its observations.
  void SendFromElsewhere(
      Trial& trial, int from, double metres, sky::BaseStationEncoder encoder,
      const std::function<Bytes(int second, const Bytes& position, const Bytes& observations)>& compose) const {
    sky::Station station = base_;
    station.track = sky::StandAt(horizon_.Offset({0, metres, 0}));
    for (int second = from; second < std::ssize(trial.input); ++second) {
      const sky::Instant time = sky_.start + std::chrono::seconds(second);
      const Bytes sent = encoder.Encode(sky_.Observe(station, time), sky_.Broadcast(time));
      const auto observations = sent.begin() + kPositionFrame;
      trial.input[second].base = compose(second, {sent.begin(), observations}, {observations, sent.end()});
    }
  }
};

/// Announces in the GPS message that another follows, which then says that it is the last.
Bytes WithOtherSystem(const Bytes& sent, int number) {
  constexpr std::size_t kFlagByte = kPositionFrame + 3 + 54 / 8;
  constexpr std::uint8_t kFlag = 0x80 >> 54 % 8;
  Bytes gps(sent.begin() + kPositionFrame, sent.end());
  gps.at(kFlagByte - kPositionFrame) |= kFlag;
  const int timeBits = number < 1071 ? 27 : 30;
  return Join(
      {Bytes(sent.begin(), sent.begin() + kPositionFrame), Rtcm3Frame(engine::RTCM30Transport::BodyOf(gps)),
       Rtcm3Frame(
           {{number, 12}, {sky::BaseStationEncoder::kDefaultStationId, 12}, {7605000, timeBits}, {0, 1}, {0, 60}})});
}

TEST_F(BaseStations, OneThatAlsoSendsAnotherSystemServesAsWellAsWithoutIt) {
  constexpr int kSeconds = 180;
  const Trial everySecond = StandBesideIt(kSeconds);
  for (const auto& [number, period, delay] :
       {std::tuple(1012, 5, 0), {1012, 5, 2}, {1012, 10, 2}, {1087, 5, 2}, {1127, 10, 0}}) {
    SCOPED_TRACE(testing::Message() << number << " every " << period << " s, " << delay << " s late");
    Trial trial = everySecond;
    for (int second = 0; second < kSeconds; ++second) {
      const int measured = second - delay;
      trial.input[second].base.clear();
      if (measured >= 0 && measured % period == 0)
        trial.input[second].base = WithOtherSystem(everySecond.input[measured].base, number);
    }
    const Score score = trial.Run();
    EXPECT_TRUE(score.FixedThroughout(150, kSeconds)) << "first fixed at " << score.FirstFix().value_or(-1);
    EXPECT_EQ(score.WrongFixes(), 0);
  }
}

TEST_F(BaseStations, AnAntennaIsKnownWithOrWithoutTheRadomeNone) {
  constexpr int kSeconds = 90;
  constexpr double kPhaseCentre = 0.091;  // metres above the reference point
  const sky::Ecef referencePoint = horizon_.Offset({0, 0, -kPhaseCentre});
  for (const char* name : {"TRM29659.00", "TRM29659.00     NONE", "TRM29659.00         "}) {
    SCOPED_TRACE(name);
    Trial trial = StandBesideIt(kSeconds);
    const sky::Recording recording = sky_.Record(base_, kSeconds);
    sky::BaseStationEncoder encoder(referencePoint);
    for (int second = 0; second < kSeconds; ++second) {
      const engine::Rtcm3Antenna antenna{1008, sky::BaseStationEncoder::kDefaultStationId, name};
      trial.input[second].base =
          Join({Rtcm3FrameOf(antenna), encoder.Encode(recording.epochs[second], recording.navigation)});
    }
    const Score score = trial.Run();
    EXPECT_TRUE(score.FirstFix());
    EXPECT_LT(score.Of(true).verticalRms, 0.02);
  }
}

TEST_F(BaseStations, AnAntennaIsKnownFromTheStartThoughItIsToldAheadOfThePosition) {
  constexpr int kStop = 180, kAntennaPeriod = 90, kPositionPeriod = 15;
  constexpr double kPhaseCentre = 0.091;
  const struct {
    int stationId;
    double metresAway;
    int silence;
  } cases[] = {{18, 700, 0}, {17, 0, 270}, {17, 400, 90}};
  for (const auto& [stationId, metresAway, silence] : cases) {
    SCOPED_TRACE(testing::Message() << stationId << ", " << metresAway << " m away after " << silence << " s");
    const int restart = kStop + silence, end = restart + kAntennaPeriod;
    Trial trial = StandBesideIt(end);
    const auto sendFrom = [&](int start, int id, double metres) {
      const sky::BaseStationEncoder encoder(horizon_.Offset({0, metres, -kPhaseCentre}), id);
      SendFromElsewhere(trial, start, metres, encoder,
                        [&](int second, const Bytes& position, const Bytes& observations) {
                          const Bytes antenna = Rtcm3FrameOf(engine::Rtcm3Antenna{1008, id, "TRM29659.00"});
                          return Join({second % kAntennaPeriod == 0 ? antenna : Bytes(),
                                       second % kPositionPeriod == 5 ? position : Bytes(), observations});
                        });
    };
    sendFrom(0, 17, 0);
    for (int second = kStop; second < restart; ++second) trial.input[second].base.clear();
    sendFrom(restart, stationId, metresAway);
    const Score score = trial.Run();
    EXPECT_TRUE(score.FixedThroughout(end - 5, end));
    for (const auto& [second, epoch] : score.epochs) EXPECT_TRUE(!epoch.fixed || epoch.vertical < 0.05) << second;
  }
}

TEST_F(BaseStations, OneThatWasCarriedMayTellItsPositionAfterItsObservations) {
  constexpr int kRestart = 180, kEnd = 240;
  Trial trial = StandBesideIt(kEnd);
  for (int second = 120; second < kRestart; ++second) trial.input[second].base.clear();
  SendFromElsewhere(trial, kRestart, 400, sky::BaseStationEncoder(horizon_.Offset({0, 400, 0})),
                    [](int second, const Bytes& position, const Bytes& observations) {
                      return Join({observations, second == kRestart ? position : Bytes()});
                    });
  const Score score = trial.Run();
  EXPECT_TRUE(score.FixedThroughout(kEnd - 5, kEnd));
  EXPECT_EQ(score.WrongFixes(), 0);
}

/// An epoch of RTCM 2.3 waits for the next one, and tells no hour.
TEST_F(BaseStations, WhatOneSentBeforeALongSilenceIsNotTakenForNew) {
  constexpr int kStop = 120, kPeriod = 5, kTimeToFix = 50;
  sky_.start = sky::kWeekEnd - std::chrono::seconds(kStop + 400);
  for (const int silence : {500, 1900, 3550, 3650, 5500}) {
    SCOPED_TRACE(silence);
    const int restart = kStop + silence, end = restart + kTimeToFix;
    Trial trial = StandBesideIt(end);
    Transmitter transmitter({.rtcm2 = true, .corrections = true});
    for (int second = 0; second < end; ++second) {
      const bool sends = second % kPeriod == 0 && (second < kStop || second >= restart);
      const sky::Instant time = sky_.start + std::chrono::seconds(second);
      trial.input[second].base =
          sends ? transmitter.Send(second, sky_.Observe(base_, time), sky_.Broadcast(time), base_.track(0)) : Bytes();
    }
    const Score score = trial.Run();
    EXPECT_TRUE(score.epochs.contains(restart)) << "no position";
    EXPECT_LT(score.Of(false).largestError, 3);
    EXPECT_TRUE(score.FirstFix(restart));
  }
}

/// Types 20 and 21 have no ranges, but they too need the place where they were measured.
TEST_F(BaseStations, OneThatHasYetToTellItsPositionLeavesTheRoverItsOwn) {
  constexpr int kStart = 60, kEnd = 300;
  for (const int told : {150, kEnd}) {
    SCOPED_TRACE(told);
    Trial trial = StandBesideIt(kEnd);
    Transmitter transmitter({.rtcm2 = true, .corrections = true, .positionEvery = told});
    for (int second = 0; second < kEnd; ++second) {
      const sky::Instant time = sky_.start + std::chrono::seconds(second);
      trial.input[second].base =
          second < kStart ? Bytes()
                          : transmitter.Send(second, sky_.Observe(base_, time), sky_.Broadcast(time), base_.track(0));
    }
    const Score score = trial.Run();
    EXPECT_EQ(std::ssize(score.epochs), kEnd - score.epochs.begin()->first) << "a position in every second";
    EXPECT_LT(score.Of(false).largestError, 3);
    EXPECT_EQ(score.FirstFix().has_value(), told < kEnd);
  }
}

/// As our own units send: the position follows the observations of every 15th second.
Bytes WithRarePosition(const Bytes& sent, int second) {
  const auto observations = sent.begin() + kPositionFrame;
  const Bytes position(sent.begin(), second % 15 == 0 ? observations : sent.begin());
  return Join({Bytes(observations, sent.end()), position});
}

TEST_F(BaseStations, TwoThatSendUnderOneIdAreNotMixed) {
  constexpr int kSecondStarts = 120, kSecondStops = 220, kEnd = 330;
  const Trial alone = StandBesideIt(kEnd);
  for (const auto& [metres, secondIsFirst] : {std::pair(31, false), {31, true}, {600, false}, {600, true}}) {
    SCOPED_TRACE(testing::Message() << metres << " m apart, " << secondIsFirst);
    base_.track = sky::StandAt(horizon_.Offset({0, 1.0 * metres, 2}));
    base_.seed = 7;
    const Trial second = StandBesideIt(kEnd);
    Trial both = alone;
    for (int time = 0; time < kEnd; ++time) {
      const Bytes one = WithRarePosition(alone.input[time].base, time);
      const Bytes other = WithRarePosition(second.input[time].base, time);
      const bool overlap = time >= kSecondStarts && time < kSecondStops;
      both.input[time].base = !overlap ? one : secondIsFirst ? Join({other, one}) : Join({one, other});
    }
    const Score score = both.Run();
    EXPECT_EQ(score.WrongFixes(), 0);
    EXPECT_LT(score.Of(false).largestError, 10);
    EXPECT_TRUE(score.FixedThroughout(kEnd - 5, kEnd)) << "next fixed at " << score.FirstFix(kSecondStops).value_or(-1);
  }
}

/// One of our own units, which is stopped after `kStop` seconds, carried 400 m, and started again on the other mark.
class CarriedBase : public BaseStations {
 protected:
  static constexpr int kStop = 150;

  /// Another time of day, another place for the rover, and other noise.
  void Draw(int seed) {
    sky::SeededNoise random{seed};
    sky_.start = sky::kSaturdayNoon + std::chrono::seconds(std::lround(random.Uniform(0, 86400)));
    rover_.track = sky::StandAt(horizon_.Offset({random.Within(1000), random.Within(1000), random.Within(20)}));
    rover_.seed = 2 * seed;
    base_.seed = 2 * seed + 1;
  }

  std::vector<Bytes> Send(int restart, int end) {
    const sky::Ecef marks[] = {horizon_.Offset({}), horizon_.Offset({-240, 320, 10})};
    base_.track = sky::WalkAlong({{marks[0], kStop + 5}, {marks[1]}}, 400.0 / (restart - kStop - 7));
    const solve::EngineInput measured = solve::EncodeInput(sky_.Record(base_, end));

    const ManualClock clock;
    engine::PositioningEngine unit(clock, {}, engine::Scheduling::LockStep);
    std::vector<Bytes> sent(end);
    int second = 0;
    unit.SetRtcm3Callback([&](ByteSpan bytes) { sent[second].insert(sent[second].end(), bytes.begin(), bytes.end()); });
    const auto startOver = [&](sky::Ecef mark) {
      unit.ChangePos({mark.x, mark.y, mark.z});
      unit.StartRtcm3Base();
    };
    unit.Start();
    startOver(marks[0]);
    for (; second < end; ++second) {
      if (second == kStop) unit.StopRtcm3Base();
      if (second == restart) startOver(marks[1]);
      unit.WriteRoverData(measured[second].rover);
      unit.RunUntilIdle();
    }
    return sent;
  }
};

TEST_F(CarriedBase, IsNeverTakenToBeOnItsOldMark) {
  const struct {
    int seed;
    int silence;
    int lost;  // seconds of the radio after the restart
  } cases[] = {{9, 45, 0}, {1, 52, 0}, {9, 45, 4}, {2, 300, 4}, {16, 215, 17}, {4, 65, 28}};
  for (const auto& [seed, silence, lost] : cases) {
    SCOPED_TRACE(testing::Message() << silence << " s of silence, and " << lost << " s lost");
    const int restart = kStop + silence;
    const int end = restart + 180;
    Draw(seed);
    Trial trial = StandBesideIt(end);
    const std::vector<Bytes> sent = Send(restart, end);
    for (int second = 0; second < end; ++second) {
      trial.input[second].base = second >= restart && second < restart + lost ? Bytes() : sent[second];
    }
    const Score score = trial.Run();
    EXPECT_EQ(score.WrongFixes(), 0);
    EXPECT_LT(score.Of(false).largestError, 10);
    EXPECT_TRUE(score.FixedThroughout(end - 5, end)) << "next fixed at " << score.FirstFix(restart).value_or(-1);
  }
}

}  // namespace
}  // namespace plotvista::test
