// The filter over a series of noise-free epochs in which something goes wrong.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/rtk/filter/time_update.h"
#include "engine/rtk/solution/solution_fill.h"
#include "engine/rtk/update/clock_guards.h"
#include "engine/rtk/update/measurement_update.h"
#include "tests/support/engine_log/captured_log.h"

namespace plotvista::engine {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr SvIndex kRising(8);
constexpr SvIndex kVictim(3);

class FilterEpochs : public testing::Test {
 protected:
  FilterEpochs() {
    filter.tuning.kinematicModel = DynamicsModel::Walking;
    filter.tuning.ionosphereEstimation = filter.tuning.troposphereEstimation = false;
    filter.scales.ionoWeight.Fill(0.5F);
    for (const SvIndex sv : kGpsSatellites) ambiguity[sv] = 1000 * sv.Value() - 77;
    estimate = {truth + Vector3{3, -2, 4}, clock + 5};
    setPosClockStates(filter.states, estimate, Matrix3::Identity() * 1e5);
  }

  ObservationBatch Observe(Band band, bool carrier) const {
    ObservationBatch batch{.time = time};
    for (const SvIndex sv : visible) {
      const double azimuth = 2.4 * sv.Value();
      const double elevation = 0.2 + 0.15 * sv.Value();
      const Vector3 direction = {std::cos(azimuth) * std::cos(elevation), std::sin(azimuth) * std::cos(elevation),
                                 std::sin(elevation)};
      const double range = Vec3Dot(direction, truth - estimate.baseline) + clock - estimate.clock;
      const double code = share * (range + codeOffset);
      const double cycles = share * range * kL1CyclesPerMetre + ambiguity[sv] - fixedPart(filter, band, sv);
      batch.observations.push_back({.sv = sv,
                                    .value = carrier ? cycles : code,
                                    .variance = carrier ? 0.003 : 100,
                                    .lineOfSight = direction * share,
                                    .clock = share,
                                    .tropoMapping = share / std::sin(elevation),
                                    .code = code});
    }
    return batch;
  }

  void Run(int epochs = 1, WeekMs step = 1000) {
    for (int i = 0; i < epochs; ++i) {
      time += step;
      truth += Vector3{1, 0.5, 0} * (step * 0.001);
      clock += 0.03 * step;
      if (const auto projection = timeUpdate(filter, Matrix3::Identity(), time, flags))
        estimate = projection->predicted;
      estimate.clock += updateCodeCA(filter, Observe(Band::L1, false)).clockTerm;
      estimate.clock += updateCarrierL1(filter, Observe(Band::L1, true)).clockTerm;
      if (withCodeP) updateCodeP(filter, Observe(Band::L2, false));
      estimate = readBaselineAndClock(filter.states);
    }
  }

  /// As the resolver would: all satellites, against the last.
  void Fix() {
    FilterStateSpace& space = filter.states;
    const SvIndex reference = *visible.Last();
    for (const SvIndex sv : visible - SvSet{reference}) removeAmbiguityState(space, Band::L1, sv);
    for (const SvIndex sv : visible) filter.fixedValues.l1[sv] = static_cast<int>(ambiguity[sv] - ambiguity[reference]);
    space.layout.ambiguities.l1.Clear();
    space.layout.hasCommon[AmbiguityGroup::L1Gps] = true;
    filter.fixed.l1 = visible;
  }

  void RunUntilFixed() {
    Run(10);
    Fix();
    Run(3);
    ASSERT_LT(Error(), 0.001);
  }

  double Error() const { return Distance(estimate.baseline, truth); }
  SvSet Accepted() const { return filter.carrierBlocks.l1.SatellitesAt(time); }
  RtkStatus Status() const { return solutionStatus(filter, time, flags.warnings, 2); }

  test::CapturedLog log;
  Arena<10000> arena;
  RtkFilter filter{arena, log.Log()};
  CarrierFlags flags;
  BaselineAndClock estimate;
  bool withCodeP = false;

  WeekMs time = 100000;
  SvSet visible = SvSet::Of(GnssSystem::Gps, 0xFF);
  Vector3 truth = {800, -300, 40};
  double clock = 12345;
  double codeOffset = 0;
  double share = 1;  ///< Of range and clock in the observations.
  SvArray<double> ambiguity;
};

TEST_F(FilterEpochs, JumpOfTheCodeAloneMovesTheCommonStateToo) {
  RunUntilFixed();
  codeOffset = kMetresPerMillisecond;
  Run();
  visible.Set(kRising);
  Run(3);
  EXPECT_EQ(Accepted(), visible);
  EXPECT_EQ(Status(), RtkStatus::Fixed);
  EXPECT_LT(Error(), 0.001);
  const std::string text = log.Text();
  const std::string jump = "[CARR1: -1 milisecond correction detected]\n";
  EXPECT_THAT(text, HasSubstr(jump));
  EXPECT_EQ(text.find(jump), text.rfind(jump));
}

TEST_F(FilterEpochs, JumpsAreFoundInTheIonosphereFreeCombination) {
  share = 1 - 1 / kGpsBandRatioSquared;
  Run(10);
  clock += kMetresPerMillisecond;
  Run();
  codeOffset = -kMetresPerMillisecond;
  visible.Set(kRising);
  Run(2);
  EXPECT_THAT(log.Text(), Not(HasSubstr("[TT ")));
  EXPECT_EQ(Accepted(), visible);
  EXPECT_NEAR(estimate.clock, clock + codeOffset, 0.1);
  EXPECT_LT(Error(), 0.1);
}

TEST_F(FilterEpochs, UnflaggedSlipIsIsolatedForFiveEpochsThenRestarted) {
  RunUntilFixed();
  ambiguity[kVictim] += 1;
  for (int epoch = 0; epoch < 5; ++epoch) {
    Run();
    EXPECT_EQ(Accepted(), visible - SvSet{kVictim});
    EXPECT_LT(Error(), 0.001);
  }
  Run();
  EXPECT_THAT(log.Text(), HasSubstr("[N1 is wrong: 4]\n"));
  EXPECT_EQ(floatSvs(filter, Band::L1, time), SvSet{kVictim});
  EXPECT_EQ(Status(), RtkStatus::Fixed);
}

TEST_F(FilterEpochs, CarrierThatIsNoNumberIsLeftOut) {
  ambiguity[kVictim] = NAN;
  Run(10);
  EXPECT_EQ(ambiguitySvs(filter, Band::L1), visible - SvSet{kVictim});
  EXPECT_LT(Error(), 0.1);
}

TEST_F(FilterEpochs, TooManySlipsRefuseTheUpdate) {
  RunUntilFixed();
  for (const SvIndex sv : visible) ambiguity[sv] += sv.Value() * sv.Value() % 7;
  Run();
  EXPECT_THAT(log.Text(), HasSubstr("[can't isolate cycle slips - L1]\n"));
  EXPECT_EQ(Status(), RtkStatus::Code);
}

TEST_F(FilterEpochs, WeakSignalsReleaseTheFixAndItsCommonState) {
  RunUntilFixed();
  flags.warnings.l1 = visible;
  Run();
  EXPECT_EQ(floatSvs(filter, Band::L1, time), visible);
  EXPECT_FALSE(filter.states.layout.hasCommon[AmbiguityGroup::L1Gps]);
  EXPECT_LT(Error(), 0.001);
}

TEST_F(FilterEpochs, LoneFixIsReleased) {
  RunUntilFixed();
  flags.warnings.l1 = visible - SvSet{kVictim};
  Run();
  EXPECT_EQ(filter.fixed.l1, SvSet{kVictim});
  Run();
  EXPECT_TRUE(filter.fixed.l1.Empty());
}

TEST_F(FilterEpochs, SoftResetKeepsThePosition) {
  RunUntilFixed();
  softResetFilter(filter);
  Run();
  EXPECT_EQ(Status(), RtkStatus::Float);
  EXPECT_EQ(Accepted(), visible);
  EXPECT_LT(Error(), 0.001);
}

TEST_F(FilterEpochs, FloatAmbiguityOutlivesItsSignalBy31SecondsAndFixedOneBy61) {
  RunUntilFixed();
  refloatFixedAmbiguities(filter, {SvSet{kVictim}, {}});
  const SvSet all = visible;
  visible -= SvSet{SvIndex(0), kVictim};
  for (const auto& [seconds, left] :
       {std::pair{31, all}, {1, all - SvSet{kVictim}}, {29, all - SvSet{kVictim}}, {1, visible}}) {
    Run(seconds);
    EXPECT_EQ(ambiguitySvs(filter, Band::L1), left);
  }
}

TEST_F(FilterEpochs, FixOnOneBandSteadiesTheIonosphereOnlyByTheExtraParameters) {
  constexpr double kSteady = 500;
  RunUntilFixed();
  filter.tuning.ionosphereEstimation = true;
  Run(2);
  EXPECT_EQ(filter.fixAges.fixAgeCorrelationTime(kVictim), FixAgeTable().tauMin);

  ExtraParams extra;
  extra[Extra::FixAgeMode] = static_cast<int>(FixAgeTable::Mode::Step);
  extra[Extra::FixAgeTauMax] = kSteady;
  extra[Extra::FixAgeLimit] = 100;
  const FilterTuning tuning = filter.tuning;
  applyFilterSettings(filter, {}, {}, extra);
  filter.tuning = tuning;
  Run();
  EXPECT_EQ(filter.fixAges.fixAgeCorrelationTime(kVictim), kSteady);
}

TEST_F(FilterEpochs, RepeatedEpochDoesNotApplyTheCorrectionTwice) {
  Run();
  Run(1, 0);
  EXPECT_LT(Error(), 0.05);
}

TEST_F(FilterEpochs, StatesThatComeAndGoLeaveTheRowsSound) {
  withCodeP = filter.tuning.troposphereEstimation = filter.tuning.ionosphereEstimation = true;
  filter.tuning.troposphereSigma = 0.01;
  Run();
  // The code's rows were built before any ambiguity, ionosphere or code bias existed.
  const ObservationBatch now = Observe(Band::L1, false);
  for (const DesignRow& row : filter.codeBlocks.l1.rows) {
    EXPECT_NEAR(row.residual, now.observations[row.sv.Value()].value * kL1CyclesPerMetre, 1e-6);
  }

  RunUntilFixed();
  removeTropoState(filter.states);
  filter.tuning.troposphereEstimation = false;
  Run(3);
  EXPECT_LT(Error(), 0.001);
  EXPECT_THAT(log.Text(), Not(HasSubstr("[-Code Drift]")));
}

}  // namespace
}  // namespace plotvista::engine
