#include <gtest/gtest.h>

#include "base/angles.h"
#include "core/store/status_word.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/scenario/scenario.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

TEST(JobScenario, AWalkRoundAParkIsLoggedFromTheEnginesSolutions) {
  constexpr double kRadius = 40;
  constexpr std::chrono::seconds kRound = 100s;
  sky::Station rover;
  rover.track = sky::CircleAround(sky::PlaceAt(43.735, 7.42, 60), kRadius, kTwoPi * kRadius / kRound.count());
  Scenario app;
  app.PlugInReceiver(rover);
  TestScreen& screen = app.StartAtPage(PageId::Map);
  ASSERT_TRUE(app.RunUntil([] { return HasStatus(Status::PositionAvailable); }));

  screen.Press(Key::Menu);
  screen.Choose("New Job");
  screen.Press(Key::Enter);
  for (const char* row : {"TUTORIAL.QPF", "Real-time", "Park"}) screen.Choose(row);
  app.RunFor(kRound);
  screen.Press({Key::Left, Key::Enter});
  screen.ExpectTexts({"New Feature"});

  const std::vector<OfficeFeature> features = ReadJobInTheOffice(app.PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 1u);
  // A vertex every 5 s makes a polygon of 20 corners, which has 98.4 % of the circle's area.
  EXPECT_EQ(features[0].vertices.size(), 21u);
  EXPECT_NEAR(std::abs(features[0].area) / (kPi * kRadius * kRadius), 0.984, 0.03);
  for (const OfficeFeature::Fix& fix : features[0].fixes) {
    const Ecef truth = app.TruePosition({TestDevice::kStartTime.week, fix.seconds});
    EXPECT_LT(std::hypot(fix.x - truth.x, fix.y - truth.y, fix.z - truth.z), 10);
  }
}

}  // namespace
}  // namespace plotvista::test
