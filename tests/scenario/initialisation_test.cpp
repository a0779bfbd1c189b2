// "Initialize RTK" by its keys: it says "completed" only for a fix that it has brought about.

#include <gmock/gmock.h>

#include "surveydata/control_points.h"
#include "tests/scenario/unit.h"
#include "tests/support/core/test_core.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using test::AntennaOver;

constexpr double kTolerance = 0.03;
const sky::Ecef kMark = sky::PlaceAt(43.737, 7.417, 64);
const GeodeticPosition kControlPoint{test::Degrees(43.737, 7.417), 64};

class InitialiseByKeys : public testing::Test, public test::Unit {
 protected:
  static bool IsFixed() {
    return GetSolutionCopy().valid && GetSolutionCopy().posSolIndicator == engine::SolutionIndicator::RtkFixed;
  }

  /// Stands on the mark, fixed, 432 m from a base that sends every five seconds.
  void StandFixed() {
    const sky::SimulatedSky sky;
    sky::Station rover, base;
    rover.track = sky::StandAt(AntennaOver(kMark));
    base.track = sky::StandAt(sky::Horizon(kMark).Offset({300, -310, 10}));
    base.seed = 2;
    sky::BaseStationEncoder encoder(base.track(0));
    Bytes corrections;
    for (sky::Instant time = sky.start; time < sky.start + 15min; time += 5s) {
      const Bytes epoch = encoder.Encode(sky.Observe(base, time), sky.Broadcast(time));
      corrections.insert(corrections.end(), epoch.begin(), epoch.end());
    }

    WithStoredData([] {
      WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      ASSERT_TRUE(StoreControlPoint({"PIL1", "Pillar", kControlPoint}));
    });
    PlugInReceiver(rover, corrections);
    StartAtPage();
    ASSERT_TRUE(WaitForPosition());
    ChooseRealTimeMode();
    ASSERT_TRUE(RunUntil(IsFixed, 240s));
    RunFor(20s);
  }

  void StartOverControlPoint(std::string_view antennaHeight) {
    Choose({"Known Point", "PIL1"});
    Enter("Antenna Height", {antennaHeight});
    Choose({"Height Type", "Vertical", "Start"});
  }
};

TEST_F(InitialiseByKeys, IsCompletedByANewFixOnly) {
  StandFixed();
  const std::pair<const char*, std::function<void()>> methods[] = {
      {"On the Fly", [&] { Choose({"On the Fly"}); }},
      {"Static", [&] { Choose({"Static"}); }},
      {"Known Point", [&] { StartOverControlPoint("01931"); }},
  };
  for (const auto& [name, start] : methods) {
    SCOPED_TRACE(name);
    OpenFromMenu("Initialize RTK");
    start();
    ASSERT_TRUE(WaitForText("Initialization completed.", 240s));
    Screen().Press(Key::Enter);
    for (int second = 0; second < 10; ++second) {
      RunFor(1s);
      ASSERT_TRUE(IsFixed()) << second;
      ASSERT_LT(FixError(), kTolerance) << second;
    }
  }

  OpenFromMenu("Initialize RTK");
  Choose({"Bar"});
  EXPECT_FALSE(WaitForText("Initialization completed.", 60s)) << "the base is not on the bar";
}

TEST_F(InitialiseByKeys, ACancelledKnownPointLeavesNothingBehind) {
  StandFixed();
  OpenFromMenu("Initialize RTK");
  StartOverControlPoint("02431");
  Screen().ExpectTexts({"from GPS fix"});
  Screen().ExpectTidy("known-point-far-from-fix");
  AnswerYes();
  EXPECT_FALSE(WaitForText("Initialization completed.", 60s)) << "half a metre too high";
  Choose({"Cancel"});
  AnswerYes();
  ASSERT_TRUE(RunUntil(IsFixed, 120s));
  EXPECT_LT(FixError(), kTolerance);
}

}  // namespace
}  // namespace plotvista
