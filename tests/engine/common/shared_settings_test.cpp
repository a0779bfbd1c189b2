#include "engine/common/settings/shared_settings.h"

#include <gmock/gmock.h>

#include "base/angles.h"
#include "tests/support/engine_log/captured_log.h"

namespace plotvista::engine {
namespace {

TEST(TimeMark, LiesAtMostAnHourAhead) {
  EXPECT_TRUE(IsTimeMarkReached(1000, 1000));
  EXPECT_FALSE(IsTimeMarkReached(1000, 999));
  EXPECT_TRUE(IsTimeMarkReached(1000, 601200999));
  EXPECT_FALSE(IsTimeMarkReached(1000, 601201000));
  EXPECT_TRUE(IsTimeMarkReached(604000000, 1000));
}

class SharedSettings : public testing::Test {
 protected:
  static constexpr WeekMs kLastHourOfWeek = 604000000;

  SharedSettings() { shared.PushToShared(working); }

  test::CapturedLog log;
  RtkWorkingSettings working;
  EngineSharedSettings shared{log.Log()};
};

TEST_F(SharedSettings, ChangesArePulledOnceAtAnyTimeOfWeek) {
  EXPECT_FALSE(shared.PullFromShared(working, 0));
  shared.SetDynamic(2);
  shared.SetDynamic(8);
  shared.SetPem(120);
  shared.SetAfp(94.9);
  EXPECT_TRUE(shared.PullFromShared(working, kLastHourOfWeek));
  EXPECT_FALSE(shared.PullFromShared(working, kLastHourOfWeek));
  EXPECT_EQ(working.main.kinematicsModel, 2);
  EXPECT_EQ(working.main.elevationMask, 90);
  EXPECT_EQ(working.main.fixingReliability, 0);
}

TEST_F(SharedSettings, TheDynamicsModelChangesAtItsMark) {
  shared.SetRoverTime(100);
  shared.SetDynamic(0);
  EXPECT_FALSE(shared.PullFromShared(working, 99000));
  EXPECT_TRUE(shared.PullFromShared(working, 100000));
  EXPECT_EQ(working.main.kinematicsModel, 0);
}

TEST_F(SharedSettings, ArrowOperationStartsAtItsMarkAndEndsAtOnce) {
  shared.SetRoverTime(100);
  shared.SetBar(2, 0.02, 30);
  shared.SetBar(0.05, 0.02, 30);
  EXPECT_FALSE(shared.PullFromShared(working, 99000));
  EXPECT_TRUE(shared.PullFromShared(working, 100000));
  EXPECT_TRUE(working.main.arrowOperation);
  EXPECT_EQ(working.arrow.length, 2);
  shared.SetRoverTime(200);
  shared.SetBarOff();
  EXPECT_TRUE(shared.PullFromShared(working, 101000));
  EXPECT_FALSE(working.main.arrowOperation);
}

TEST_F(SharedSettings, AResetAskedForBeforeAnyRoverEpochIsDueAtOnce) {
  shared.RequestReset();
  EXPECT_FALSE(shared.TakeReset(kLastHourOfWeek).value().clearKnownPoint);
  EXPECT_FALSE(shared.TakeReset(kLastHourOfWeek));
}

TEST_F(SharedSettings, AKnownPointNeedsAStationaryModelAndLastsUntilTheNextReset) {
  const KnownPoint point{ToRadians(-5.5), ToRadians(120.25), 10, {0, 0.01, 0.02}};
  shared.SetRoverTime(100);
  shared.SetKpi(point);
  EXPECT_FALSE(shared.TakeReset(100000));

  shared.SetDynamic(0);
  shared.SetKpi(point);
  EXPECT_THAT(log.Text(), testing::HasSubstr("(0530.00000000,S,12015.00000000,E,10.000) (0.0000 0.0100 0.0200)\n"));
  EXPECT_FALSE(shared.TakeReset(99000));
  const RequestedReset first = shared.TakeReset(100000).value();
  EXPECT_EQ(first.type, ResetType::WholeFilter);
  EXPECT_EQ(first.knownPoint.value().sigma.x, 0.001);

  shared.RequestReset();
  const RequestedReset second = shared.TakeReset(101000).value();
  EXPECT_EQ(second.type, ResetType::PositionAndAmbiguities);
  EXPECT_TRUE(second.clearKnownPoint);
}

}  // namespace
}  // namespace plotvista::engine
