// What people do at the rover and at the base while the solution is fixed. No signal is at fault, so once the engine
// has been told all that it needs, whatever it calls fixed must be right.
//
// $PLOTVISTA_RTK_RUNS sets the number of runs of each action, and $PLOTVISTA_RANDOM_SEED the first of their seeds.

#include <gtest/gtest.h>

#include <iostream>

#include "base/text.h"
#include "tests/engine/rtk/whole_engine/scoring.h"
#include "tests/support/environment.h"
#include "tools/sky/seeded_noise.h"

namespace plotvista::test {
namespace {

class OrdinaryActions : public SimulatedSite {
 protected:
  /// The second at which people act; by then nearly every run is fixed.
  static constexpr int kAction = 120;
  static constexpr int kEnd = 300;

  /// Gives each seed its time of day, a place within 1.4 km of the base, and its noise.
  void Draw(int seed) {
    constexpr double kDay = 86400;
    sky::SeededNoise random{seed};
    sky_.start = sky::kSaturdayNoon + std::chrono::seconds(std::lround(random.Uniform(0, kDay)));
    site_ = horizon_.Offset({random.Within(1000), random.Within(1000), random.Within(20)});
    direction_ = {.elevation = random.Within(kPi / 2), .azimuth = random.Uniform(0, 2 * kPi)};
    rover_.track = sky::StandAt(site_);
    rover_.seed = 3 * seed;
    rover_.positionError = {3, 3, 3};  // From 100 m away a rover at rest seems to climb.
    base_.seed = 3 * seed + 1;
    otherBase_.seed = 3 * seed + 2;
  }

  Trial Run() const { return SimulatedTrial(sky_, rover_, base_, kEnd); }

  /// Replaces what the rover gets in these seconds by what `station` sends when it takes itself to be at `claimed`.
  void Receive(const sky::Station& station, sky::Ecef claimed, int from, int until, Trial& trial) const {
    sky::BaseStationEncoder encoder(claimed);
    const sky::Recording recording = sky_.Record(station, until);
    for (int second = 0; second < until; ++second) {
      Bytes sent = encoder.Encode(recording.epochs[second], recording.navigation);
      if (second >= from) trial.input[second].base = std::move(sent);
    }
  }

  /// Away from the base's true position, in the direction drawn.
  sky::Ecef MistakenBy(double metres) const {
    const double level = metres * std::cos(direction_.elevation);
    return horizon_.Offset({level * std::sin(direction_.azimuth), level * std::cos(direction_.azimuth),
                            metres * std::sin(direction_.elevation)});
  }

  /// `act` makes the trial of the seed that has been drawn.
  template <typename Act>
  void ExpectRightFixes(const std::string& action, Act act) {
    const int firstSeed = RandomSeed();
    const int runs = FromEnvironment("PLOTVISTA_RTK_RUNS", 10);
    int wrong = 0;
    int endedFixed = 0;
    for (int seed = firstSeed; seed < firstSeed + runs; ++seed) {
      Draw(seed);
      Score score = act().Run();
      score.epochs.erase(score.epochs.begin(), score.epochs.lower_bound(kAction));
      wrong += score.WrongFixes() > 0;
      endedFixed += score.FixedThroughout(kEnd - 5, kEnd) && score.WrongFixes() == 0;
    }
    std::cout << Format("%s: of %d runs %d had a wrong fix, and %d ended rightly fixed\n", action.c_str(), runs, wrong,
                        endedFixed);
    EXPECT_EQ(wrong, 0) << action;
    EXPECT_GE(endedFixed, 0.9 * runs) << action;
  }

  sky::Ecef site_;
  sky::LookAngles direction_;
  sky::Station otherBase_{.track = sky::StandAt(horizon_.Offset({1600, 1200, -20}))};
};

TEST_F(OrdinaryActions, ThePoleIsRaisedOrLowered) {
  for (const auto& [metres, seconds] : {std::pair(0.5, 2), {1.0, 12}, {-1.0, 4}, {0.5, 10}, {-0.5, 16}}) {
    ExpectRightFixes(Format("%+.1f m in %d s", metres, seconds), [&, metres = metres, seconds = seconds] {
      rover_.track = [site = sky::Horizon(site_), metres, seconds](double time) {
        return site.Offset({0, 0, metres * std::clamp((time - kAction) / seconds, 0.0, 1.0)});
      };
      return Run();
    });
  }
}

TEST_F(OrdinaryActions, TheBasesCoordinatesAreCorrectedWhileItsAntennaStays) {
  for (const double metres : {0.5, 2.0, 9.0, 100.0}) {
    ExpectRightFixes(Format("base corrected by %.1f m", metres), [&] {
      Trial trial = Run();
      Receive(base_, MistakenBy(metres), 0, kAction, trial);
      return trial;
    });
  }
}

TEST_F(OrdinaryActions, TheBasesCoordinatesAreCorrectedWhileEpochsWaitForTheRovers) {
  constexpr int kDelay = 1;
  ExpectRightFixes("base corrected by 1.9 m with a late receiver", [&] {
    Trial trial = Run();
    Receive(base_, horizon_.Offset({0, 0, -1.9}), 0, kAction - kDelay, trial);
    for (int second = kEnd - 1; second >= kDelay; --second)
      trial.input[second].rover = trial.input[second - kDelay].rover;
    return trial;
  });
}

TEST_F(OrdinaryActions, AnotherStationTakesOverUnderTheSameId) {
  ExpectRightFixes("another station", [&] {
    Trial trial = Run();
    Receive(otherBase_, otherBase_.track(0), kAction, kEnd, trial);
    return trial;
  });
}

}  // namespace
}  // namespace plotvista::test
