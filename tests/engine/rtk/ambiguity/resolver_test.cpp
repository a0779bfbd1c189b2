#include <gmock/gmock.h>

#include "engine/rtk/ambiguity/arrow.h"
#include "engine/rtk/ambiguity/search_rules.h"
#include "tests/engine/rtk/ambiguity/float_scene.h"

namespace plotvista::engine {
namespace {

using testing::HasSubstr;

constexpr SvSet kEight = Gps(0x1FE);
constexpr SvSet kMixed = Gps(0x7E) | Glonass(0x780);
constexpr double kSound = 0.05;  ///< Cycles: an ambiguity error that noise explains.

class Resolver : public testing::Test, public FloatScene {
 protected:
  void TearDown() override { EXPECT_THAT(log.Text(), Not(HasSubstr("Allocator"))); }

  void ExpectStatesEqual(const StateEstimate& a, const StateEstimate& b) {
    ASSERT_EQ(a.values.size(), b.values.size());
    for (int i = 0; i < a.values.size(); ++i) {
      EXPECT_NEAR(a.values[i], b.values[i], 1e-9);
      for (int j = 0; j <= i; ++j) EXPECT_NEAR(a.covariance(i, j), b.covariance(i, j), 1e-9);
    }
  }

  void AllowPartialFixing() {
    settings.supp.partialFixMinDifferences = 1;
    settings.supp.partialFixMinTime = 0;
  }
};

TEST_F(Resolver, FixesAllFourGroupsOnceTheRatioHasHeld) {
  Build({kMixed, kMixed});
  epoch.highSatellites = Gps(0x18) | Glonass(0x200);
  const StateEstimate before(filter.states);
  EXPECT_EQ(Resolve().outcome, FixOutcome::NotFixed);
  ExpectStatesEqual(StateEstimate(filter.states), before);
  EXPECT_LT(health, 0);

  EXPECT_EQ(Resolve().outcome, FixOutcome::Fixed);
  EXPECT_EQ(filter.fixed, (PerBand<SvSet>{kMixed, kMixed}));
  EXPECT_EQ(filter.states.layout.AmbiguityCount(), 0);
  EXPECT_EQ(filter.states.covariance.Dimension(), filter.states.layout.Dimension());
  EXPECT_EQ(filter.fixedValues.l1[SvIndex(3)], 0);
  EXPECT_EQ(filter.fixedValues.l2[SvIndex(GnssSystem::Glonass, 9)], 0);
  EXPECT_LT(WorstAmbiguityError(), kSound);
  EXPECT_LT(BaselineError(), 0.005);
  EXPECT_LT(positionSigma(filter.states), 0.01);
  EXPECT_EQ(health, 0);
  EXPECT_EQ(filter.stability.count, 0U);
}

TEST_F(Resolver, FixingEqualsAKalmanStepWithExactDoubleDifferences) {
  Build({kEight, {}});
  epoch.warnings.l1 = Gps(0x10);
  const StateLayout layout = filter.states.layout;
  StateEstimate expected(filter.states);
  const SvIndex reference(1);
  for (const SvIndex sv : kEight - Gps(0x12)) {
    std::vector<double> row(layout.Dimension());
    row[layout.AmbiguityIndex(Band::L1, sv)] = 1;
    row[layout.AmbiguityIndex(Band::L1, reference)] = -1;
    DoubleVector cross(arena, layout.Dimension());
    cross.AssignSymProduct(expected.covariance, row);
    const double innovation = TrueCycles(Band::L1, sv) - TrueCycles(Band::L1, reference) - expected.values.Dot(row);
    AddScaled(expected.values, innovation / cross.Dot(row), cross);
    expected.covariance.AddOuterProduct(-1 / cross.Dot(row), cross);
  }
  // What remains: satellite 4, then the reference as the common state, then the states that are no ambiguities.
  for (const int state : {7, 6, 5, 4, 2, 1}) {
    expected.values.Erase(state);
    expected.covariance.RemoveState(state);
  }
  expected.values.Move(0, 1);
  expected.covariance.MoveState(0, 1);

  ASSERT_GT(ResolveUntilFixed(), 0);
  ExpectStatesEqual(StateEstimate(filter.states), expected);
}

TEST_F(Resolver, LatecomersAreFixedAgainstTheCommonStates) {
  Build({kMixed, kMixed});
  epoch.youngLocks.l2 = Gps(0x2) | Glonass(0x80);
  ASSERT_GT(ResolveUntilFixed(), 0);
  EXPECT_EQ(filter.fixed.l1, kMixed - epoch.youngLocks.l2);  // One weak band holds back both.

  epoch.youngLocks = {};
  epoch.warnings.l1 = filter.fixed.l1;
  EXPECT_EQ(Resolve().rawRatio, 0);  // No sound satellite holds a common state.

  epoch.warnings = {};
  ASSERT_GT(ResolveUntilFixed(), 0);
  EXPECT_EQ(filter.fixed, (PerBand<SvSet>{kMixed, kMixed}));
  EXPECT_LT(WorstAmbiguityError(), kSound);
}

TEST_F(Resolver, DoubleDifferencesAreWholeAndCanBeUndone) {
  const SvSet sbas = {SvIndex(40)};
  Build({kMixed | sbas, kMixed | sbas}, {});
  epoch.warnings.l1 = kGlonassSatellites | sbas | Gps(0x4);
  ASSERT_GT(ResolveUntilFixed(), 0);
  extra[Extra::SbasHalfCycles] = 2;

  const AmbiguitySearchSpace space = buildSearchSpace(filter, {}, {Glonass(0x80), {}});
  EXPECT_EQ(space.refSat, (PerGroup<std::optional<SvIndex>>{{{{}, SvIndex(72), {}, SvIndex(71)}}}));
  EXPECT_EQ(space.Size(), 2 + 2 + 2 + 3);
  StateEstimate estimate(filter.states);
  formDoubleDifferences(filter, extra, space, estimate);
  for (const DoubleDifference& difference : space.differences) {
    EXPECT_NEAR(std::remainder(estimate.values[difference.state], 1), 0, kSound);
    EXPECT_LT(estimate.covariance(difference.state, difference.state), 0.05);
  }
  restoreSingleDifferences(filter, extra, space, estimate);
  ExpectStatesEqual(estimate, StateEstimate(filter.states));

  EXPECT_EQ(pickReferenceSatellite(Gps(0x6) | sbas, sbas), std::nullopt);
}

TEST_F(Resolver, SbasMayBeFixedInHalfCycles) {
  const SvIndex sbas(40);
  extra[Extra::SbasHalfCycles] = 2;
  applyFilterSettings(filter, settings.main, settings.supp, extra);
  Build({kEight | SvSet{sbas}, {}});
  State(Band::L1, sbas) += 0.5;
  ASSERT_GT(ResolveUntilFixed(), 0);
  EXPECT_TRUE(filter.fixed.l1.Test(sbas));
  EXPECT_NEAR(AmbiguityError(Band::L1, sbas), 0.5, kSound);
}

TEST_F(Resolver, L2FirstFixesL1InASecondStep) {
  filter.tuning.ambiguityFixingStrategy = 1;
  Build({kEight, kEight});
  ASSERT_GT(ResolveUntilFixed(), 0);
  EXPECT_EQ(filter.fixed, (PerBand<SvSet>{{}, kEight}));

  filter.tuning.ambiguityFixingStrategy = 2;
  EXPECT_EQ(ResolveUntilFixed(), 0);
  filter.tuning.ambiguityFixingStrategy = 1;
  ASSERT_GT(ResolveUntilFixed(), 0);
  EXPECT_EQ(filter.fixed.l1, kEight);
  EXPECT_LT(WorstAmbiguityError(), kSound);
}

TEST_F(Resolver, OrbitErrorsAreSharedByBothBands) {
  Build({kEight, kEight});
  epoch.warnings.l1 = Gps(0x100);
  ASSERT_GT(ResolveUntilFixed(), 0);
  for (const SvIndex sv : kEight) orbitVariance[sv] = sv.Value();
  PackedSymMatrix added(arena, filter.states.layout.Dimension());
  inflateSearchCovariance(filter, orbitVariance, added);
  const double expected[4][4] = {{8}, {8, 8}, {0, 0, 4}, {0, 0, 4, 4}};
  for (int i = 0; i < added.Dimension(); ++i) {
    for (int j = 0; j <= i; ++j) EXPECT_EQ(added(i, j), i < 4 ? expected[i][j] : 0);
  }
}

TEST(ResolverRules, NothingIsFixedWhileAConditionFails) {
  const std::pair<const char*, void (*)(FloatScene&)> cases[] = {
      {"long baseline", [](FloatScene& s) { s.filter.longBaseline = true; }},
      {"four satellites", [](FloatScene& s) { s.epoch.warnings.l1 = Gps(0x1E); }},
      {"poor position", [](FloatScene& s) { s.epoch.rms = 2.01; }},
      {"level 0", [](FloatScene& s) { s.settings.main.fixingReliability = 0; }},
      {"too early", [](FloatScene& s) { s.settings.neverFixBefore = 1; }},
      {"unobserved", [](FloatScene& s) { s.filter.ambiguityAges.l1.ages.Fill(10001); }},
      {"skipped", [](FloatScene& s) { s.filter.skipCounts.l1.counts.Fill(1); }},
  };
  for (const auto& [name, spoil] : cases) {
    const auto scene = std::make_unique<FloatScene>();
    scene->Build({kEight, {}});
    spoil(*scene);
    EXPECT_EQ(scene->ResolveUntilFixed(), 0) << name;
  }
}

TEST(ResolverRules, AFixWaitsForTheSmoothedRatioTwiceAndForEnoughAgreement) {
  struct Case {
    double ratio;  ///< Raw over critical, the same in every search.
    int stability;
    int smoothing;
    int searches;  ///< 0: never.
  };
  const Case cases[] = {
      {0.99, 2, 1, 0},    // just fails
      {1.01, 2, 1, 2},    // just passes, but not on its own
      {1.01, 10, 1, 10},  // each search counts once
      {2.6, 10, 1, 4},    // each counts 2.6 times
      {2, 2, 10, 8},      // 2 (1 - 0.9^n) reaches 1 at the seventh
      {2, 0, 0, 36},      // six satellites on L1 make both 50, and 2 (1 - 0.98^n) reaches 1 at the 35th
  };
  const auto sixSatellites = [] {
    auto scene = std::make_unique<FloatScene>();
    scene->Build({Gps(0x7E), {}});
    scene->epoch.dop = 2;
    scene->epoch.rms = 0.5;
    return scene;
  };
  const Resolution plain = sixSatellites()->Resolve();
  EXPECT_EQ(plain.critical, 3.6F);

  for (const Case& each : cases) {
    const auto scene = sixSatellites();
    scene->extra[Extra::CriticalRatioFactor] = plain.rawRatio / plain.critical / each.ratio;
    scene->settings.supp.stabilityEpochs = each.stability;
    scene->settings.supp.ratioSmoothingEpochs = each.smoothing;
    EXPECT_EQ(scene->ResolveUntilFixed(), each.searches) << "case " << &each - cases;
  }
}

TEST_F(Resolver, SingleFrequencyDemandsMore) {
  Build({Gps(0xE), {}});
  settings.supp.minSearchSatellites = 3;
  epoch.dop = 2;
  epoch.rms = 0.05;
  EXPECT_EQ(planSearch(filter, settings, extra, epoch)->demand.stability, 200);
  epoch.rms = 0.5;
  extra[Extra::StabilityTableRow] = 2;
  EXPECT_EQ(planSearch(filter, settings, extra, epoch)->demand.smoothing, 2000);

  EXPECT_NEAR(criticalRatio(filter, extra, 15, 6, 2), 2.83 * 6, 1e-5);
  filter.changeDyn(DynamicsModel::Static);
  EXPECT_NEAR(criticalRatio(filter, extra, 15, 6, 2), 5.66, 1e-5);
  EXPECT_EQ(healthWeight(filter, 2, 2), 0);
}

TEST_F(Resolver, InstantFixNeedsSixRecentlyFixedSatellites) {
  Build({kEight, kEight});
  epoch.baselineKm = 20;
  filter.fixAges.restartFixAges(Gps(0x3E));
  EXPECT_EQ(planSearch(filter, settings, extra, epoch)->demand.stability, 22);
  filter.fixAges.restartFixAges(Gps(0x40));
  epoch.rms = 29;
  const StabilityDemand demand = planSearch(filter, settings, extra, epoch)->demand;
  EXPECT_EQ(demand.stability, 2);
  EXPECT_EQ(demand.smoothing, 1);
  EXPECT_DOUBLE_EQ(healthWeight(filter, 14, 2), 2 * 10.0 / 2 / 8);
}

TEST_F(Resolver, StabilitySurvivesANewReferenceButNotNewIntegers) {
  Build({kEight, {}});
  settings.neverFixBefore = 1;
  Resolve();
  epoch.highSatellites = Gps(0x20);
  Resolve();
  EXPECT_EQ(filter.stability.count, 2U);
  State(Band::L1, SvIndex(2)) += 1;
  Resolve();
  EXPECT_EQ(filter.stability.count, 1U);
  EXPECT_EQ(ambigStabilFunc(100000, 1e6, 1.2, {}), std::numeric_limits<int>::max());
}

TEST_F(Resolver, ReportsBrokenStates) {
  Build({kEight, {}});
  State(Band::L1, SvIndex(2)) = std::nan("");
  EXPECT_EQ(Resolve().outcome, FixOutcome::TooFewCandidates);
  State(Band::L1, SvIndex(2)) = 1e10;
  EXPECT_EQ(Resolve().outcome, FixOutcome::TooFewCandidates);
  filter.states.covariance.Fill(0);
  EXPECT_EQ(Resolve().outcome, FixOutcome::Singular);
  EXPECT_THAT(log.Text(), HasSubstr("can't invert search matrix"));
}

TEST_F(Resolver, PartialFixingLeavesABiasedSatelliteFloat) {
  const SvIndex biased(5);
  Build({Gps(0x1FFE), {}}, {0.02, -0.03, 0.02}, 0.05);
  State(Band::L1, biased) += 0.5;
  filter.states.covariance(4, 4) += 0.1;
  EXPECT_EQ(ResolveUntilFixed(), 0);

  AllowPartialFixing();
  ASSERT_GT(ResolveUntilFixed(), 0);
  EXPECT_EQ(filter.states.layout.ambiguities.l1, SvSet{biased});
  EXPECT_NEAR(AmbiguityError(Band::L1, biased), 0.5, kSound);
  EXPECT_NEAR(AmbiguityError(Band::L1, SvIndex(6)), 0, kSound);
  EXPECT_LT(BaselineError(), 0.005);
  const PackedSymMatrix& p = filter.states.covariance;
  EXPECT_NEAR(p(0, 0) + p(1, 1) - 2 * p(0, 1), 0.1, 0.002);  // Its own variance, without the baseline's share.
}

TEST_F(Resolver, PartialFixingNeverStrandsAReference) {
  Build({Gps(0x1FFE) | Glonass(0x180), {}}, {0.02, -0.03, 0.02}, 0.05);
  State(Band::L1, SvIndex(72)) += 0.5;
  filter.states.covariance(13, 13) += 0.1;
  AllowPartialFixing();
  EXPECT_EQ(ResolveUntilFixed(), 0);
  EXPECT_GT(Resolve().ratio, 1);
}

TEST_F(Resolver, AForcedFixTakesTheWholeBestVector) {
  Build({kEight, {}}, {}, 0.01);
  for (const SvIndex sv : Gps(0x3C)) State(Band::L1, sv) += 0.45;
  AllowPartialFixing();
  settings.alwaysFixAfter = 10;
  epoch.elapsedMs = 10000;
  const Resolution result = Resolve();
  EXPECT_LT(result.ratio, 1);
  EXPECT_EQ(result.outcome, FixOutcome::Fixed);
  EXPECT_EQ(filter.fixed.l1, kEight);
}

TEST_F(Resolver, AStoredFixIsAppliedToTheUndisturbedSatellites) {
  Build({kMixed, kMixed});
  DelayedFixState stored;
  Resolve(&stored);
  ASSERT_EQ(Resolve(&stored).outcome, FixOutcome::Stored);
  EXPECT_TRUE(filter.fixed.l1.Empty());

  filter.tuning.ambiguityFixingStrategy = 2;
  EXPECT_EQ(applyStoredFix(filter, extra, stored, {}, health), FixOutcome::NotFixed);
  filter.tuning.ambiguityFixingStrategy = 0;

  countRefloats(filter.states, {Gps(0x2), {}});  // The reference of the search.
  EXPECT_EQ(applyStoredFix(filter, extra, stored, Gps(0x20) | Glonass(0x400), health), FixOutcome::Fixed);
  EXPECT_EQ(filter.fixed, (PerBand<SvSet>{kMixed - Gps(0x2), kMixed}));
  EXPECT_LT(WorstAmbiguityError(), kSound);
  EXPECT_LT(BaselineError(), 0.005);
  EXPECT_EQ(health, 0);
}

TEST_F(Resolver, AStoredFixOfL2FirstNeedsItsReferencesInteger) {
  filter.tuning.ambiguityFixingStrategy = 1;
  Build({kEight, kEight});
  countRefloats(filter.states, {kEight, kEight});
  epoch.warnings.l2 = Gps(0x100);
  ASSERT_GT(ResolveUntilFixed(), 0);

  epoch.warnings = {};
  DelayedFixState stored;
  Resolve(&stored);
  ASSERT_EQ(Resolve(&stored).outcome, FixOutcome::Stored);
  // Satellite 8 has only its L2 integer stored, and now becomes the L1 reference.
  EXPECT_EQ(applyStoredFix(filter, extra, stored, Gps(0x100), health), FixOutcome::Fixed);
  EXPECT_EQ(filter.fixed, (PerBand<SvSet>{{}, kEight}));
}

TEST_F(Resolver, FlyingRtkPointsFromTheFloatBaselineToTheFixedOne) {
  const Vector3 error = {0.12, -0.2, 0.15};
  Build({kEight, kEight}, error);
  settings.main.fixingReliability = 0;
  EXPECT_GT(Resolve().rawRatio, 10);
  EXPECT_LT(Norm(filter.contrast.LastInput() + error), 0.005);
}

class Arrow : public Resolver {
 protected:
  Arrow() {
    baseline = {1.6, 1.2, 0};
    settings.main.arrowOperation = true;
    settings.arrow = {.length = 2, .maxElevation = 2, .convergenceFactor = 3};
  }
};

TEST_F(Arrow, TheAdjustmentPullsTheCopyOntoLengthAndHorizon) {
  Build({kEight, {}}, {0.4, -0.2, 0.6}, 1);
  const int index = filter.states.layout.BaselineIndex();
  StateEstimate estimate(filter.states);
  EXPECT_FALSE(arrowBlockAdjustment(filter, settings.arrow, extra, {0, 0, 1}, estimate));
  EXPECT_FALSE(arrowBlockAdjustment(filter, {.length = 0, .maxIterations = 5}, extra, {0, 0, 1}, estimate));
  ExpectStatesEqual(estimate, StateEstimate(filter.states));

  settings.arrow.maxIterations = 5;
  EXPECT_TRUE(arrowBlockAdjustment(filter, settings.arrow, extra, {0, 0, 1}, estimate));
  const Vector3 adjusted = estimate.values.Vector3At(index) * kL1Wavelength;
  EXPECT_NEAR(Norm(adjusted), 2, 0.01);
  EXPECT_NEAR(adjusted.z, 0, 0.01);
  const Vector3 along = adjusted / Norm(adjusted);
  EXPECT_NEAR(std::sqrt(Vec3Dot(along, estimate.covariance.Block3(index) * along)) * kL1Wavelength, 0.0103, 0.001);
}

TEST_F(Arrow, TheKnownLengthSettlesWhatTheRatioTestCannot) {
  Build({Gps(0x3E), {}}, {0.1, -0.08, 0.12}, 0.3);
  settings.main.arrowOperation = false;
  EXPECT_EQ(ResolveUntilFixed(), 0);

  settings.main.arrowOperation = true;
  settings.arrow.length = 5;
  EXPECT_EQ(ResolveUntilFixed(), 0);
  EXPECT_NEAR(filter.ratioSmoothing.Value(), 0.01, 0.05);

  settings.arrow.length = 2;
  settings.arrow.convergenceFactor = 1;
  ASSERT_GT(ResolveUntilFixed(200), 0);
  EXPECT_LT(WorstAmbiguityError(), kSound);
  EXPECT_LT(BaselineError(), 0.01);
}

}  // namespace
}  // namespace plotvista::engine
