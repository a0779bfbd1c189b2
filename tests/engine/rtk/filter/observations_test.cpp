#include <gtest/gtest.h>

#include "base/angles.h"
#include "engine/rtk/observe/preparation.h"
#include "engine/rtk/observe/signal_stats.h"
#include "engine/rtk/observe/weights.h"

namespace plotvista::engine {
namespace {

constexpr SvIndex kGps(4);
constexpr SvIndex kGlonass(70);

class Observations : public testing::Test {
 protected:
  Observations() {
    for (const SvIndex sv : both) {
      rover.satellites.Add({.sv = sv, .elevation = ToRadians(60)});
      base.satellites.Add({.sv = sv});
    }
    rover.sets = base.sets = {{both, both}, {both, both}};
  }

  const SvSet both = {kGps, kGlonass};
  RoverEpoch rover;
  BaseEpoch base;
};

TEST_F(Observations, MasksTakeOutLowAndWeakSignals) {
  rover.satellites[kGps].signal.l2.snr = 26;
  applySnrMask(rover, 26);
  EXPECT_EQ(rover.sets.carrier.l1, both) << "no level is reported on L1";
  EXPECT_EQ(rover.sets.code.l2, SvSet{kGps});

  rover.satellites[kGps].elevation = ToRadians(4.99);
  rover.satellites[kGlonass].elevation = ToRadians(5);
  applyElevationMask(rover, 5);
  EXPECT_EQ(rover.sets.Any(), SvSet{kGlonass});
}

TEST_F(Observations, DifferencesLeaveTheRoversRangeAndTheTroposphereBetweenTheHeights) {
  const Vector3 basePosition = LlhToEcef({0, 0, 0});
  LocalFrame frame;
  frame.SetOrigin(LlhToEcef({0, 0, 100}));
  for (RoverSatellite& satellite : rover.satellites) satellite.satPosition = frame.origin + Vector3{1e7, 0, 1e7};
  rover.satellites[kGlonass].signal.l2.carrier = 1000;
  base.satellites[kGlonass].signal.l2.carrier = 400;
  GlonassChannels channels;
  channels.SetChannel(kGlonass, 0);

  BaseRoverTable table;
  rover.time = 604790000;
  computeRanges(rover, frame.origin);
  roverTroposphere(table, rover, frame, {});
  baseTroposphere(table, base, rover, basePosition, StandardZenithDelays({0, 0, 0}), {});
  differenceCode1AndGeometry(rover, base);
  differenceCarrier(rover, base, Band::L2, {kGlonass}, channels);

  // 100 m of air at sea level delay a signal by about 3.5 cm, and it comes in at 45 degrees.
  const double troposphere = rover.satellites[kGps].range - std::sqrt(2) * 1e7;
  EXPECT_NEAR(troposphere, -0.035 * std::sqrt(2), 0.005);
  EXPECT_NEAR(table.roverMinusBase(kGps), troposphere, 1e-8);
  EXPECT_NEAR(rover.satellites[kGps].lineOfSight.z, -std::sqrt(0.5), 1e-12);
  EXPECT_NEAR(rover.satellites[kGlonass].signal.l2.carrier, 600 * 1.57542 / 1.602, 1e-10);

  table.expireSvTimeSets(110000);
  EXPECT_EQ(table.bothValid(), both);
  table.expireSvTimeSets(110001);
  EXPECT_TRUE(table.bothValid().Empty());
}

TEST_F(Observations, VariancesFollowStrengthElevationSmoothingAndFlags) {
  RtkWorkingSettings settings;
  RoverSatellite& satellite = rover.satellites[kGlonass];
  satellite.elevation = ToRadians(15);
  satellite.signal.l1 = {.lockCount = 300, .snr = 40, .flags = {0x08}};
  const double decay = std::exp(-1);
  const double multipath = 9 * 27.615397775936366 * (1 + 2.5 * decay);

  WeightConfig config = buildWeightConfig(settings);
  EXPECT_NEAR(codeVariance(config, satellite, Band::L1).variance, 11.046159 / 128.5 + multipath / 3.55 + 25, 1e-6);
  const double carrier = 0.00025 + 0.0025 * std::sqrt(1 + 7.5 * decay) + 0.0004;
  EXPECT_NEAR(flaggedCarrierVariance(config, satellite, Band::L1, {}, both), carrier, 1e-9);
  EXPECT_NEAR(flaggedCarrierVariance(config, satellite, Band::L1, both, {}), carrier + 4, 1e-9);

  settings.supp.noiseCorrelationTime = settings.supp.multipathCorrelationTime = 0;
  config = buildWeightConfig(settings);
  satellite.signal.l2 = {.lockCount = 5, .snr = 30};
  EXPECT_NEAR(codeVariance(config, satellite, Band::L2).variance, 110.461591 + multipath + 2761.539778 * decay, 1e-5);

  EXPECT_EQ(snrFactor(60, 0), snrFactor(55, 0));
  EXPECT_EQ(snrFactor(0, ToRadians(30)), snrFactor(46, 0));
  EXPECT_EQ(snrFactor(0, -0.1), snrFactor(25, 0));
}

TEST_F(Observations, ChangedCountersAtEitherEndBreakContinuity) {
  ContinuityMemory memory;
  base.satellites[kGps].signal.l1.slipCount = 3;
  rover.satellites[kGlonass].signal.l1.warnCount = 255;
  const ContinuityChanges changes = continuityChanges(memory, base, rover, Band::L1, both);
  EXPECT_EQ(changes.lossesOfLock, SvSet{kGps});
  EXPECT_EQ(changes.slipWarnings, SvSet{kGlonass});

  rememberContinuity(memory, base, rover, Band::L1);
  for (const Band band : kBands) {
    const ContinuityChanges later = continuityChanges(memory, base, rover, band, both);
    EXPECT_TRUE((later.lossesOfLock | later.slipWarnings).Empty());
  }

  SbfFilter geometryFree({});
  for (const double value : {1.0, 1.125}) geometryFree.sbfUpdate(kGps, value);
  EXPECT_EQ(geometryFree.Mean(kGps), 1.0625);
  geometryFree.sbfUpdate(kGps, 1.375);
  EXPECT_FALSE(geometryFree.Mean(kGps));
}

TEST_F(Observations, SlipRatioRisesAtOnceAndFallsSlowly) {
  SignalStats stats;
  RoverSignal& signal = rover.satellites[kGps].signal.l1;
  signal.snr = 50;
  stats.signalStatsUpdate(rover);
  signal = {.snr = 30, .slipCount = 1};
  for (const auto& [meanSnr, slipRatio] : {std::pair{49.0, 1.0}, {48.1, 0.9}}) {
    rover.time += 10000;
    stats.signalStatsUpdate(rover);
    EXPECT_NEAR(stats.Smoothed().meanSnr, meanSnr, 1e-9);
    EXPECT_NEAR(stats.Smoothed().slipRatio, slipRatio, 1e-9);
  }
}

}  // namespace
}  // namespace plotvista::engine
