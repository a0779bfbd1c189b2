// How the baseline starts, and what becomes of it when the base station's coordinates change.

#include <gmock/gmock.h>

#include "tests/engine/rtk/epoch/core_rig.h"

namespace plotvista::engine {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST(BaselineStart, ComesFromTheCodesWithoutAnOutlierAndEvenFarFromTheBase) {
  CoreRig rig({150000, 0, -1500});
  const SvIndex bad = rig.Highest()[2];
  rig.rover.faults.codeErrors = {{{bad.Prn()}, 300}};

  const auto first = rig.Run();
  ASSERT_TRUE(first.valid);
  EXPECT_LT(first.error, 3);
  EXPECT_FALSE(first.codeResiduals.satellites.Test(bad));
  EXPECT_THAT(rig.TakeLog(), HasSubstr("outlier detected in SV " + std::to_string(bad.DisplayNumber()) + "\n"));
}

TEST(BaselineStart, WaitsForFiveGoodSatellitesAndForTheBasePosition) {
  CoreRig rig;
  const std::vector<SvIndex> highest = rig.Highest();
  int count = 4;
  rig.tamper = [&](RtkEpoch& pair) {
    for (const SvIndex sv : std::span(highest).subspan(count)) pair.base.sets.Remove({sv});
  };
  EXPECT_FALSE(rig.Run().valid);

  count = 5;
  rig.rover.faults.codeErrors = {{{highest[0].Prn()}, 3000}};
  const RtkEpoch spoilt = rig.Pair();
  EXPECT_FALSE(rig.Run().valid);
  EXPECT_EQ(rig.outcomes.back().time, spoilt.rover.time);
  EXPECT_THAT(rig.TakeLog(), HasSubstr("too few SVs to initialise base line\n"));

  rig.rover.faults.codeErrors.clear();
  EXPECT_FALSE(processRtkEpoch(*std::make_unique<RtkContext>(rig.configuration, EngineLog{}), rig.Pair()).valid);
  EXPECT_TRUE(rig.Run().valid);
}

TEST(BaselineStart, TakesAKnownVectorOrPositionOnlyWhenTheCodesAgree) {
  CoreRig rig;
  RtkContext& context = rig.Context();
  const Vector3 base = context.basePosition.frame.origin;
  const auto restartFrom = [&](const Vector3& known) {
    context.baseline.setKnownBaseLine({known});
    ResetRtk(context, ResetType::WholeFilter);
    return rig.Run();
  };

  EXPECT_LT(restartFrom(rig.TruePosition() - base).error, 0.001);
  const auto refused = restartFrom(rig.TruePosition() + Vector3{30, 0, 0});
  EXPECT_LT(refused.error, 3);
  EXPECT_GT(refused.positionSigma, 0.5);
  EXPECT_THAT(rig.TakeLog(), HasSubstr("error suspected"));

  // A known position still holds when the base's coordinates have changed.
  EXPECT_LT(restartFrom(rig.TruePosition()).error, 0.001);
  context.BaseCoordinatesChanged(base + Vector3{2, 0, 0});
  ResetRtk(context, ResetType::WholeFilter);
  EXPECT_LT(rig.Run().error, 0.01);

  context.baseline.disalbeKnownBaseLine();
  ResetRtk(context, ResetType::WholeFilter);
  EXPECT_GT(rig.Run().positionSigma, 0.5);
}

TEST(BaselineStart, AnArrowStartsAtTheBaseUnlessItIsLong) {
  for (const double length : {2.0, 25.0}) {
    CoreRig rig({length, 0, 0});
    rig.configuration.main.arrowOperation = true;
    rig.configuration.arrow.length = length;
    EXPECT_LT(rig.Run().error, 2);
    const auto startsAtBase = HasSubstr("[Baseline Init for Arrow: 0.00 0.00 0.00, sigma: 2.00 2.00 0.52]");
    EXPECT_EQ(testing::Value(rig.TakeLog(), startsAtBase), length < 20);
  }
}

TEST(BaselineStart, StartsAgainWhenThePredictionIsWorthless) {
  CoreRig rig;
  rig.configuration.main.kinematicsModel = static_cast<int>(DynamicsModel::Aircraft);
  rig.rover.track = sky::CircleAround(rig.base.track(0), 2000, 80);
  rig.RunUntilFixed();
  rig.Skip(25);

  const auto after = rig.Run();
  EXPECT_THAT(rig.TakeLog(), HasSubstr("reinitialize baseline due to large projected covar"));
  EXPECT_EQ(after.status, RtkStatus::Fixed);
  EXPECT_LT(after.error, 0.03);
}

TEST(BaseCoordinates, AMoveIsFollowedWithinTenMetresAndIsAnotherStationBeyond) {
  for (const auto& [metres, resets] : {std::pair(9.0, false), {11.0, true}, {20000.0, true}}) {
    SCOPED_TRACE(metres);
    CoreRig rig;
    rig.RunUntilFixed();
    const sky::Ecef moved = sky::Horizon(rig.base.track(0)).Offset({0, -metres, 0});
    rig.base.track = sky::StandAt(moved);
    rig.Context().BaseCoordinatesChanged(ToVector(moved));
    EXPECT_EQ(rig.Context().baseline.IsValid(), !resets);

    const auto after = rig.Run();
    EXPECT_LT(after.error, resets ? 3 : 0.05);
    EXPECT_EQ(rig.Context().lastReset == (RtkReset{ResetType::WholeRtk, ResetReason::BaseMoved}), resets);
    EXPECT_EQ(after.status == RtkStatus::Fixed, !resets);
  }
}

TEST(BaseCoordinates, AnArrowsRoverMovesWithItsBase) {
  CoreRig rig({2, 0, 0});
  rig.configuration.main.arrowOperation = true;
  rig.configuration.arrow.length = 2;
  const Vector3 baseline = rig.Run().baseline;
  const Vector3 moved = rig.Context().basePosition.frame.origin + Vector3{30, 0, 0};
  rig.Context().BaseCoordinatesChanged(moved);
  EXPECT_EQ(rig.Context().baseline.frame.origin, moved + baseline);
}

}  // namespace
}  // namespace plotvista::engine
