// The ways to a fix besides the usual one, each against the same input without it.

#include <gtest/gtest.h>

#include "base/text.h"
#include "tests/engine/rtk/whole_engine/scoring.h"
#include "tests/support/rtcm/rtcm_streams.h"

namespace plotvista::test {
namespace {

class RtkInitialisation : public SimulatedSite {
 protected:
  /// Beside a wall: on its own the float solution takes long to come near.
  void WorsenMultipath() { rover_.noise.codeMultipath = 1; }
  Trial Stand(sky::Enu offset, int seconds) {
    rover_.track = sky::StandAt(horizon_.Offset(offset));
    return SimulatedTrial(sky_, rover_, base_, seconds);
  }

  /// Seconds from the first solution to the first fix, which must be right and last. The whole run without one.
  static int TimeToFix(const Trial& trial) {
    const Score score = trial.Run();
    const int end = static_cast<int>(trial.input.size());
    const int first = score.FirstFix().value_or(end);
    EXPECT_TRUE(score.FixedThroughout(first, end));
    EXPECT_LT(score.Of(true).largestError, 0.05);
    return first - score.epochs.begin()->first;
  }
};

TEST_F(RtkInitialisation, OnAKnownPoint) {
  WorsenMultipath();
  Trial trial = Stand({600, 800, 5}, 120);
  trial.options.stationary = true;
  const int usual = TimeToFix(trial);
  EXPECT_GT(usual, 20);

  const auto claim = [&](sky::Enu offset) {
    trial.setUp = [point = sky::ToGeodetic(horizon_.Offset(offset))](engine::PositioningEngine& engine) {
      engine.SetKpi({point.latitude, point.longitude, point.height, {0.01, 0.01, 0.01}});
    };
  };
  claim({600.01, 800, 5});
  EXPECT_LE(TimeToFix(trial), 3);
  // The wrong mark: the codes show it.
  claim({630, 800, 5});
  EXPECT_EQ(TimeToFix(trial), usual);
}

TEST_F(RtkInitialisation, OnABarBesideTheBaseAntenna) {
  WorsenMultipath();
  Trial trial = Stand({0.12, 0.16, 0}, 120);
  EXPECT_GT(TimeToFix(trial), 60);
  trial.setUp = [](engine::PositioningEngine& engine) { engine.SetBar(0.2, 0.005, 10); };
  // A lone candidate of the right length passes the ratio test by just 1 %, and the smoothed ratio takes 26 s to get
  // there.
  EXPECT_LE(TimeToFix(trial), 30);
}

TEST_F(RtkInitialisation, AsAnArrowThatTurns) {
  WorsenMultipath();
  rover_.track = sky::CircleAround(base_.track(0), 2, 0.2);
  Trial trial = SimulatedTrial(sky_, rover_, base_, 180);
  const int usual = TimeToFix(trial);
  trial.files = {{"main.ini", "ARROW operation : Y"},
                 {"arrow.in", "Baseline Length (meters) : 2\nMax Arrow Elevation (degrees) : 10"}};
  EXPECT_LT(TimeToFix(trial), usual / 2);
}

TEST_F(RtkInitialisation, PartlyWhenOneCarrierIsThreeCentimetresOff) {
  rover_.faults.slips = {{.prn = Prn(6), .cycles = 0.15}};
  Trial trial = Stand({600, 800, 5}, 200);
  EXPECT_FALSE(trial.Run().FirstFix());

  trial.files["supp.ini"] = "Minimum number of DD to start partial fixing : 5";
  EXPECT_GE(TimeToFix(trial), 100);
  const ScoredEpoch last = trial.Run().epochs.at(199);
  EXPECT_TRUE(last.fixed);
  EXPECT_EQ(last.fixedAmbiguities, last.satellites - 1);
}

TEST_F(RtkInitialisation, AfterADelayInWhichASatelliteThatSlipsIsLeftOut) {
  Trial trial = Stand({600, 800, 5}, 90);
  const Score usual = trial.Run();
  const int found = usual.FirstFix().value();

  rover_.faults.slips = {{Prn(2), std::chrono::seconds(found + 3), 4, true}};
  trial = Stand({600, 800, 5}, 90);
  trial.files["supp.ini"] = "Extra parameter No 53 : 5";
  const Score delayed = trial.Run();
  ASSERT_EQ(delayed.FirstFix(), found + 5);
  EXPECT_EQ(delayed.epochs.at(found + 5).fixedAmbiguities, usual.epochs.at(found).fixedAmbiguities - 1);
  EXPECT_LT(delayed.Of(true).largestError, 0.05);
}

/// The rover is 9 km east of the master, between it and three auxiliary stations. Each satellite's ionosphere changes
/// eastwards by up to 2 ppm that the broadcast model knows nothing of.
TEST_F(RtkInitialisation, WithTheCorrectionsOfAMasterAuxiliaryNetwork) {
  constexpr int kSeconds = 120;
  constexpr double kRoverEast = 9000;
  constexpr int kMaster = sky::BaseStationEncoder::kDefaultStationId;
  constexpr sky::Enu kAuxiliaries[] = {{30000, 0, 0}, {12000, 25000, 0}, {12000, -25000, 0}};
  const auto ionosphere = [](int prn, double east) { return 2e-6 * east * std::sin(2.4 * prn); };

  base_.noise = rover_.noise = sky::kNoNoise;
  Trial trial = Stand({kRoverEast, 0, 0}, kSeconds);
  sky::Recording recording = sky_.Record(rover_, kSeconds);
  for (sky::Epoch& epoch : recording.epochs) {
    for (auto& [prn, l1, l2] : epoch.observations) {
      l1.code += ionosphere(prn, kRoverEast);
      l1.phase -= ionosphere(prn, kRoverEast) / sky::kL1Wavelength;
    }
  }
  const solve::EngineInput disturbed = solve::EncodeInput(recording);
  for (int second = 0; second < kSeconds; ++second) trial.input[second].rover = disturbed[second].rover;
  const Score alone = trial.Run();

  // Messages 1014 and 1015: steps of 25 microdegrees, 1 mm, 0.1 s and 0.5 mm.
  const auto networkMessages = [&](const sky::Epoch& epoch, int index) {
    const sky::Geodetic master = horizon_.Place();
    const sky::Geodetic place = sky::ToGeodetic(horizon_.Offset(kAuxiliaries[index]));
    const auto steps = [](double radians) { return std::lround(ToDegrees(radians) / 25e-6); };
    const BitFields network = {{1, 8}, {0, 4}};
    const BitFields stations = {{kMaster, 12}, {100 + index, 12}};
    const BitFields station = BitFields{{1014, 12}} + network + BitFields{{std::ssize(kAuxiliaries), 5}} + stations +
                              BitFields{{steps(place.latitude - master.latitude), 20},
                                        {steps(place.longitude - master.longitude), 21},
                                        {std::lround((place.height - master.height) * 1000), 23}};
    BitFields corrections =
        BitFields{{1015, 12}} + network +
        BitFields{{sky::MillisecondsOfWeek(epoch.time) / 100, 23}, {index + 1 < std::ssize(kAuxiliaries), 1}} +
        stations + BitFields{{std::ssize(epoch.observations), 4}};
    for (const auto& [prn, l1, l2] : epoch.observations) {
      const long difference = std::lround(ionosphere(prn, kAuxiliaries[index].east) / 0.0005);
      corrections = corrections + BitFields{{prn, 6}, {1, 2}, {0, 3}, {difference, 17}};
    }
    return Join({Rtcm3Frame(station), Rtcm3Frame(corrections)});
  };
  for (int second = 0; second < kSeconds; ++second) {
    Bytes& stream = trial.input[second].base;
    for (int index = 0; index < std::ssize(kAuxiliaries); ++index) {
      stream = Join({stream, networkMessages(recording.epochs[second], index)});
    }
  }
  const Score networked = trial.Run();

  EXPECT_GT(networked.Of(true).epochs, alone.Of(true).epochs + kSeconds / 3);
  EXPECT_LT(networked.Of(true).largestError, 0.03);
}

}  // namespace
}  // namespace plotvista::test
