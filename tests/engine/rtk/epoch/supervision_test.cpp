// What the epoch does about the receiver's flags, when it may fix, when it resets, and what accuracy it claims.

#include <gmock/gmock.h>

#include "engine/rtk/epoch/accuracy.h"
#include "engine/rtk/epoch/integrity.h"
#include "tests/engine/rtk/epoch/core_rig.h"

namespace plotvista::engine {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;

TEST(CarrierScreening, EachFlagHasItsEffectOnAFixedSatellite) {
  enum class Fate { Kept, Unused, Released, Restarted };
  struct Case {
    const char* code;
    void (*flag)(RoverSignal&, BaseSignal&);
    Fate fate;
    int slipWarningMode = kIgnoreSlipWarning;
  };
  const auto warn = [](RoverSignal& rover, BaseSignal&) { ++rover.warnCount; };
  const Case cases[] = {
      {"pl", [](RoverSignal& rover, BaseSignal&) { rover.carrierStatus = 0; }, Fate::Unused},
      {"qu", [](RoverSignal& rover, BaseSignal&) { rover.flags.bits = 0x04; }, Fate::Released},
      {"snr", [](RoverSignal& rover, BaseSignal&) { rover.snr = 34; }, Fate::Released},
      {"lc", [](RoverSignal& rover, BaseSignal&) { ++rover.slipCount; }, Fate::Restarted},
      {"lc", [](RoverSignal&, BaseSignal& base) { ++base.slipCount; }, Fate::Restarted},
      {nullptr, warn, Fate::Kept},
      {"cs", warn, Fate::Restarted, kDropOnSlipWarning},
      {"cs", warn, Fate::Released, kInflateOnSlipWarning},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(&each - cases);
    CoreRig rig;
    rig.configuration.supp.slipWarningMode = each.slipWarningMode;
    rig.RunUntilFixed();
    rig.Run(3);
    rig.TakeLog();
    const SvIndex sv = rig.Highest()[1];
    rig.tamper = [&](RtkEpoch& pair) {
      each.flag(pair.rover.satellites[sv].signal.l1, pair.base.satellites[sv].signal.l1);
    };

    const auto result = rig.Run();
    const std::string log = rig.TakeLog();
    const std::string line = "carr1#" + std::to_string(sv.DisplayNumber()) + ": ";
    EXPECT_EQ(testing::Value(log, HasSubstr(line + (each.code ? each.code : ""))), each.code != nullptr);
    EXPECT_EQ(result.carrierResiduals.satellites.Test(sv), each.fate != Fate::Unused);
    EXPECT_EQ(testing::Value(log, HasSubstr("[=N1")), each.fate == Fate::Released);
    EXPECT_EQ(testing::Value(log, HasSubstr("[+N1")), each.fate == Fate::Restarted);
    EXPECT_EQ(result.status, RtkStatus::Fixed);
    EXPECT_LT(result.error, 0.02);
  }
}

TEST(Fixing, NeedsSettledAndStrongCarriersButNoReportOfTheirStrength) {
  struct Case {
    int snr;
    int lockCount;
    bool fixes;
  };
  for (const Case each : {Case{0, 255, true}, {34, 255, false}, {35, 30, true}, {45, 29, false}}) {
    CoreRig rig;
    rig.base.noise = rig.rover.noise = sky::kNoNoise;
    rig.tamper = [&](RtkEpoch& pair) {
      for (RoverSatellite& satellite : pair.rover.satellites) {
        satellite.signal.l1.snr = each.snr;
        satellite.signal.l1.lockCount = each.lockCount;
      }
    };
    EXPECT_EQ(rig.Run(40).status == RtkStatus::Fixed, each.fixes) << each.snr << " dB-Hz, lock " << each.lockCount;
  }
}

TEST(Fixing, LeavesSatellitesBelowItsMaskFloat) {
  CoreRig rig;
  rig.UseBothBands();
  rig.configuration.main.fixingElevationMask = 20;
  const RoverEpoch sky = rig.Pair().rover;
  rig.RunUntilFixed();
  const SvSet used = rig.Run(5).satellites;
  const SvSet fixed = rig.Context().rtkFilter.fixed.l1;
  EXPECT_NE(fixed, used);
  for (const SvIndex sv : used) EXPECT_EQ(fixed.Test(sv), sky.satellites[sv].elevation > ToRadians(20));
}

TEST(Fixing, CountsItsWaitingTimeAcrossTheEndOfTheWeekAndFromAfterAHole) {
  CoreRig rig;
  rig.UseBothBands();
  rig.sky.start = sky::kWeekEnd - 5s;
  rig.configuration.ppTst.neverFixBefore = 20;
  EXPECT_EQ(rig.RunUntilFixed(), 21);

  rig.Skip(249);
  EXPECT_EQ(rig.RunUntilFixed(), 21);
  EXPECT_EQ(rig.Context().lastReset, (RtkReset{ResetType::WholeFilter, ResetReason::DataHole}));
}

TEST(Decimation, SkipsTheCodesAndTheSearchButNotTheCarriers) {
  CoreRig rig;
  rig.UseBothBands();
  rig.configuration.main.codeDecimation = 2;
  rig.configuration.main.searchDecimation = 5;
  EXPECT_EQ(rig.RunUntilFixed() % 5, 1);
  for (const auto& result : rig.outcomes) {
    EXPECT_EQ(result.code.l1.count > 0, result.time % 2000 == 0);
    EXPECT_EQ(result.code.l2.count > 0, result.time % 2000 == 0);
    EXPECT_GT(result.carrier.l1.count, 0);
  }
}

TEST(Resets, EachTypeForgetsAsMuchAsItShould) {
  struct Case {
    ResetType type;
    const char* line;
    bool keepsBaseline;
    bool keepsIonosphere;
  };
  const Case cases[] = {
      {ResetType::Soft, "Kalman Filter Soft reset\n", true, true},
      {ResetType::PositionAndAmbiguities, "Kalman Filter Ambiguities and Pos/Clock reset\n", false, true},
      {ResetType::WholeFilter, "Whole Kalman Filter reset\n", false, false},
      {ResetType::WholeRtk, "Whole RTK reset\n", false, false},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.line);
    CoreRig rig({4000, 0, 0});
    rig.UseBothBands();
    rig.RunUntilFixed();
    RtkContext& context = rig.Context();
    ResetRtk(context, each.type);
    EXPECT_THAT(rig.TakeLog(), HasSubstr(std::to_string(rig.outcomes.back().time / 1000) + ": " + each.line));
    EXPECT_EQ(context.baseline.IsValid(), each.keepsBaseline);
    EXPECT_EQ(ambiguitySvs(context.rtkFilter, Band::L1).Any(), each.keepsBaseline);
    EXPECT_EQ(context.rtkFilter.states.layout.ionoStates.Any(), each.keepsIonosphere);

    const auto next = rig.Run();
    EXPECT_EQ(next.status, RtkStatus::Float);
    EXPECT_EQ(next.epochCounter, 1);
    rig.RunUntilFixed();
    EXPECT_LT(rig.outcomes.back().error, 0.03);
  }
}

TEST(Resets, ResidualsThatStayTooLargeReleaseTheFix) {
  CoreRig rig;
  rig.configuration.supp.maxSlipsToIsolate = -1;
  rig.RunUntilFixed();
  const std::vector<SvIndex> highest = rig.Highest();
  rig.tamper = [&](RtkEpoch& pair) {
    for (int i = 0; i < 6; ++i) pair.rover.satellites[highest[i]].signal.l1.carrier += i % 2 == 0 ? 0.15 : -0.15;
  };
  EXPECT_EQ(rig.Run().status, RtkStatus::Fixed);
  EXPECT_EQ(rig.Run(12).status, RtkStatus::Float);
  EXPECT_EQ(rig.Context().lastReset, (RtkReset{ResetType::Soft, ResetReason::LargeResiduals}));
}

TEST(Resets, SearchesThatKeepFailingLoosenTheAmbiguities) {
  CoreRig rig({2000, 0, 0});
  rig.UseBothBands();
  rig.configuration.extra[Extra::CriticalRatioFactor] = 1e9;
  RtkContext& context = rig.Context();
  double highestHealth = 0;
  for (int epoch = 0; epoch < 200 && !context.lastReset; ++epoch) {
    highestHealth = context.healthValue;
    rig.Run();
  }
  EXPECT_EQ(context.lastReset, (RtkReset{ResetType::Soft, ResetReason::HealthFailed}));
  // The limit is 115 at 2 km, and a search with eight satellites adds 1.25.
  EXPECT_NEAR(highestHealth, 114.25, 0.8);
  EXPECT_EQ(context.healthValue, 0);
}

TEST(Resets, AnIonosphereTooLargeForTheBaselineReleasesTheFix) {
  CoreRig rig({4000, 0, 0});
  rig.UseBothBands();
  rig.RunUntilFixed();
  RtkContext& context = rig.Context();
  const double limit = 0.02 + context.workingSettings.supp.ionospherePpm * 0.004;
  for (const double excess : {-0.001, 0.001}) {
    context.updateStatistics.ionosphere.statistic = limit + excess;
    checkResiduals(context);
    EXPECT_EQ(context.rtkFilter.fixed.l1.Empty(), excess > 0);
  }
}

TEST(Resets, ALargeSigmaResetsAtTheNextEpochAndAThinFixAtOnce) {
  CoreRig rig;
  rig.configuration.supp.maxRms = 1;
  EXPECT_TRUE(rig.Run().valid);
  EXPECT_FALSE(rig.Context().lastReset);
  rig.Run();
  EXPECT_EQ(rig.Context().lastReset, (RtkReset{ResetType::PositionAndAmbiguities, ResetReason::LargeRms}));

  CoreRig thin;
  thin.RunUntilFixed();
  const std::vector<SvIndex> highest = thin.Highest();
  for (const SvIndex sv : std::span(highest).subspan(2)) thin.rover.faults.weakSignals.push_back({{sv.Prn()}});
  EXPECT_EQ(thin.Run().fixedAmbiguities.l1, 0);
  EXPECT_EQ(thin.Context().lastReset, (RtkReset{ResetType::Soft, ResetReason::HealthFailed}));
}

TEST(Resets, TheFilterCoastsWithoutSatellitesButGivesUpOnUselessOnes) {
  CoreRig rig;
  rig.RunUntilFixed();
  const std::vector<SvIndex> highest = rig.Highest();
  rig.tamper = [&](RtkEpoch& pair) { pair.rover.sets.Remove(~SvSet{highest[0], highest[1], highest[2]}); };
  EXPECT_EQ(rig.Run(20).status, RtkStatus::None);
  rig.tamper = {};
  EXPECT_EQ(rig.Run().status, RtkStatus::Fixed);
  EXPECT_FALSE(rig.Context().lastReset);

  rig.tamper = [](RtkEpoch& pair) {
    pair.rover.sets.carrier = {};
    for (RoverSatellite& satellite : pair.rover.satellites) satellite.signal.l1.code += 11000 * satellite.sv.Value();
  };
  EXPECT_TRUE(rig.Run(10).valid);
  EXPECT_FALSE(rig.Run().valid);
  EXPECT_EQ(rig.Context().lastReset, (RtkReset{ResetType::WholeFilter, ResetReason::FilterFailed}));
}

TEST(Epochs, OneThatComesTwiceLeavesThePositionWhereItIs) {
  CoreRig rig;
  rig.rover.track = sky::CircleAround(rig.base.track(0), 5, 2);
  rig.RunUntilFixed();
  rig.Skip(-1);
  EXPECT_LT(rig.Run().error, 0.02);
}

TEST(Accuracy, IsOfTheOrderOfTheErrorAndAgreesWithTheCovariance) {
  CoreRig rig;
  rig.rover.track = sky::CircleAround(rig.base.track(0), 200, 1.5);
  rig.Run(90);
  for (const auto& result : rig.outcomes) {
    EXPECT_NEAR(result.positionCovariance.Trace() / Square(result.positionSigma), 1, 1e-9);
    EXPECT_LT(result.error, 4 * result.positionSigma);
  }
  const auto& last = rig.outcomes.back();
  EXPECT_LT(last.positionSigma, 0.04);
  EXPECT_NEAR(Norm(last.velocity), 1.5, 0.05);
  EXPECT_NEAR(last.velocityCovariance.Trace(), Square(last.dop.position) * 0.0006, 1e-12);
  EXPECT_NEAR(rig.outcomes.front().velocityCovariance.Trace(), 2 * Square(2) + Square(0.5), 1e-9);
}

TEST(Accuracy, IsComparedWithThatOfAveragedCodes) {
  CoreRig rig;
  rig.configuration.main.fixingReliability = 0;
  EXPECT_NEAR(rig.Run().codeSeconds, 1, 0.2);
  EXPECT_NEAR(rig.Run(30).codeSeconds, 31, 10);

  CoreRig known;
  known.configuration.main.fixingReliability = 0;
  known.Context().baseline.setKnownBaseLine({known.TruePosition(), {0.01, 0.01, 0.01}});
  EXPECT_GT(known.Run(5).codeSeconds, 3600);
}

TEST(Accuracy, AStaticResultClaimsNoMoreThanItsFloor) {
  EXPECT_NEAR(accuracyFloor({.epochCounter = 3600, .baseline = {1e4, 0, 0}}, false),
              0.005 * std::exp(-1 / 1.5) + 0.0015, 1e-12);

  for (const double claimed : {1e-5, 0.0}) {
    CoreRig rig;
    rig.configuration.main.kinematicsModel = static_cast<int>(DynamicsModel::Static);
    rig.Context().baseline.setKnownBaseLine({rig.TruePosition(), {claimed, claimed, claimed}});
    const auto result = rig.Run(5);
    EXPECT_DOUBLE_EQ(result.positionSigma, accuracyFloor(result, false));
    EXPECT_NEAR(result.positionCovariance.Trace(), Square(result.positionSigma), 1e-15);
  }
}

}  // namespace
}  // namespace plotvista::engine
