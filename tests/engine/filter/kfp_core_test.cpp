#include "engine/filter/core/kfp_core.h"

#include <gtest/gtest.h>

#include "base/angles.h"
#include "engine/common/numeric/double_vector.h"
#include "engine/filter/measurements/weights.h"

namespace plotvista::engine {
namespace {

/// `count` satellites all over the sky, measuring an error of the state with a sigma of 1 m.
KfpMeasurementSet SetOf(int count, const KfpVector& error = {}) {
  KfpMeasurementSet set;
  for (int i = 0; i < count; ++i) {
    const double elevation = 0.2 + 0.37 * (i % 4);
    const Vector3 line{-std::sin(elevation), std::cos(elevation) * std::sin(2.4 * i),
                       std::cos(elevation) * std::cos(2.4 * i)};
    set.push_back({SvNumber(i + 1), WithClock(line, 1), Dot(WithClock(line, 1), error), 1});
  }
  return set;
}

TEST(KfpGuard, RejectsUpToThreeOutliersAndThenTheWholeSet) {
  constexpr KfpVector kError{3, -4, 5, 6};
  const KfpMatrix unknown = WithClock(Matrix3::Identity() * 1e6, 1e6);
  for (int outliers = 0; outliers <= 4; ++outliers) {
    KfpMeasurementSet set = SetOf(14, kError);
    for (int i = 0; i < outliers; ++i) set[3 * i].innovation += 20 * std::pow(-3, i);
    KfpMatrix covariance = unknown;
    const KfpVector correction = GuardedUpdate(set, covariance, {}).value();

    const bool accepted = outliers <= 3;
    EXPECT_EQ(std::ssize(set), accepted ? 14 - outliers : 0);
    EXPECT_EQ(covariance == unknown, !accepted);
    for (int i = 0; i < kKfpStates; ++i) EXPECT_NEAR(correction[i], accepted ? kError[i] : 0, 1e-3);
    for (const KfpMeasurement& kept : set) EXPECT_NEAR(kept.innovation, 0, 1e-3);
  }
}

TEST(KfpGuard, TestsASetWithoutRedundancyAtOneDegreeOfFreedom) {
  for (const auto& [innovation, kept] : {std::pair(3.6, 1U), std::pair(3.7, 0U)}) {  // the limit is sqrt(6.63 * 2)
    KfpMeasurementSet set = SetOf(1, {0, 0, 0, innovation});
    KfpMatrix covariance = WithClock(Matrix3{}, 1);
    ASSERT_TRUE(GuardedUpdate(set, covariance, {}));
    EXPECT_EQ(set.size(), kept);
  }
}

TEST(KfpGuard, KeepsTheCovarianceTrueWhenCarriersMeetAnUnknownClock) {
  for (int count = 5; count <= 14; ++count) {
    const auto varianceAfter = [&](double clockVariance) {
      KfpMeasurementSet set = SetOf(count);
      for (KfpMeasurement& carrier : set) carrier.variance = 1e-4;
      KfpMatrix covariance = WithClock(Matrix3::Identity() * 1e-4, clockVariance);
      EXPECT_TRUE(GuardedUpdate(set, covariance, {}));
      return covariance[kKfpClock][kKfpClock];
    };
    // Beside centimetre measurements, a clock known to a metre is as unknown as one known to 100 m.
    EXPECT_NEAR(varianceAfter(1e4) / varianceAfter(1), 1, 1e-3) << count;
  }
}

TEST(KfpCommonOffset, LeavesFarOutliersOutOfTheMean) {
  KfpMeasurementSet set = SetOf(5, {0, 0, 0, 3e5});
  set[0].innovation -= 2;
  set[1].innovation += 2;
  set[3].innovation += 5000;
  const CommonOffset offset = EstimateCommonOffset(set);
  EXPECT_DOUBLE_EQ(offset.mean, 3e5);
  EXPECT_DOUBLE_EQ(offset.variance, 8.0 / 3);
  EXPECT_DOUBLE_EQ(set[3].innovation, 5000);
}

TEST(KfpCore, ResetsAfterAGapALongCoastOrTenSecondsOfRejectedCodes) {
  KfpMeasurementSet scattered = SetOf(10);
  for (KfpMeasurement& code : scattered) code.innovation = 90 * (code.number.Value() % 3) - 7 * code.number.Value();
  const struct {
    int intervalMs;
    KfpMeasurementSet codes;
    int epochs;
    KfpStatus status;
  } cases[] = {{60001, SetOf(10), 1, KfpStatus::GapTooLong},
               {-1000, SetOf(10), 1, KfpStatus::GapTooLong},
               {1000, {}, 61, KfpStatus::CoastedTooLong},
               {1000, scattered, 11, KfpStatus::CodeRejectedTooLong}};
  for (const auto& c : cases) {
    const KfpDynamics standing;
    KfpCore core;
    core.Init({kWgs84SemiMajorAxis, 0, 0}, standing);
    const auto run = [&](WeekMs time, const KfpMeasurementSet& codes) {
      core.BeginEpoch();
      const KfpStatus projected = core.Project(time, standing);
      for (const KfpMeasurement& code : codes) core.AddCode(code);
      return projected == KfpStatus::Done ? core.Update() : projected;
    };
    ASSERT_EQ(run(5000, SetOf(10)), KfpStatus::Done);
    for (int i = 1; i < c.epochs; ++i) ASSERT_EQ(run(5000 + i * c.intervalMs, c.codes), KfpStatus::Done);
    EXPECT_EQ(run(5000 + c.epochs * c.intervalMs, c.codes), c.status);
    EXPECT_FALSE(core.HasPosition());
  }
}

TEST(KfpWeights, MatchFiguresWorkedByHand) {
  KfpSvRecord record{.signal = {.smoothingCount = 100, .snr = 45, .warnings = {0x40}},
                     .reportedElevationDegrees = 30,
                     .direction = {.elevation = ToRadians(30)},
                     .flags = KfpCorrection::Klobuchar};
  EXPECT_NEAR(Square(KfpCodeSigma(record, 32, 0.5)), 0.006 + 6 + 2 + 0.16 + 32 + 0.5, 1e-3);
  record.flags = KfpCorrection::Dgps;
  EXPECT_NEAR(Square(KfpCodeSigma(record, 32, 0.5)), 0.006 + 6 + 0.5 + 0.16 + 0.25, 1e-3);
  EXPECT_NEAR(Square(KfpCarrierSigma(record, 2)), 5.645e-5 + 6.972e-5 + 4e-4 + 0.04, 1e-7);
}

}  // namespace
}  // namespace plotvista::engine
