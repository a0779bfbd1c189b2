#include <gmock/gmock.h>

#include "base/angles.h"
#include "engine/host/rtk_loop/arrow_calibrator.h"
#include "engine/host/rtk_loop/dynamics_hysteresis.h"
#include "engine/host/rtk_loop/rover_preparation.h"
#include "engine/host/rtk_loop/rtk_report.h"
#include "tests/support/engine_source/fed_source.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::engine {
namespace {

TEST(ClassifyRtkSolution, RefusesWhatIsBeyondUse) {
  struct Case {
    UpdateSummary code;
    UpdateSummary carrier;
    double sigma;
    double pdop;
    RtkStatus expected;
  };
  using enum RtkStatus;
  const Case cases[] = {{{8, 200}, {8, 0.9}, 0.02, 39, Fixed}, {{8, 1}, {8, 0.01}, 0.08, 2, PartiallyFixed},
                        {{8, 1}, {8, 0.01}, 0.02, 40, None},   {{3, 1}, {3, 0.01}, 0.02, 99, Fixed},
                        {{8, 1}, {8, 0.01}, 100, 2, None},     {{8, 1}, {8, 1.1}, 0.02, 2, None},
                        {{5, 1}, {5, 0.11}, 0.02, 2, None},    {{5, 19}, {5, 0.01}, 0.02, 2, Fixed},
                        {{5, 21}, {5, 0.01}, 0.02, 2, None},   {{5, 11}, {}, 0.02, 2, None},
                        {{8, 101}, {3, 0.01}, 0.02, 2, None}};
  for (const Case& test : cases) {
    const RtkEpochResult result{.valid = true,
                                .status = Fixed,
                                .positionSigma = test.sigma,
                                .dop = {.position = test.pdop},
                                .code = {test.code},
                                .carrier = {test.carrier}};
    EXPECT_EQ(ClassifyRtkSolution(result), test.expected) << "case " << &test - cases;
  }
}

TEST(ArrowCalibrator, NeedsThreeTrialsThatAgree) {
  test::CapturedLog log;
  ArrowCalibrator calibrator(log.Log());
  WeekMs time = kMillisecondsPerWeek - 100000;
  const auto step = [&](int counter, double length, RtkStatus status) {
    time = (time + 1000) % kMillisecondsPerWeek;
    calibrator.Step(
        {.status = status, .time = time, .epochCounter = counter, .baseline = {0, length, 0}, .fixedAmbiguities = {6}});
  };
  // Gives the epochs it took; twenty of them are float.
  const auto trial = [&](double length, double scatter = 0) {
    int counter = 1;
    while (!calibrator.ResetRequest()) {
      ++counter;
      step(counter, length + (counter % 2 ? scatter : -scatter),
           counter / 20 == 1 ? RtkStatus::Float : RtkStatus::Fixed);
    }
    EXPECT_FALSE(calibrator.ResetRequest());
    step(1, 0, RtkStatus::Float);
    return counter - 1;
  };

  step(1, 0, RtkStatus::Float);
  EXPECT_EQ(trial(9.9), 82);
  trial(10.012);
  trial(10.02, 0.03);
  trial(10.020);
  EXPECT_FALSE(calibrator.Length());
  trial(10.025);
  EXPECT_NEAR(calibrator.Length().value_or(0), 10.019, 1e-9);
  EXPECT_THAT(log.Text(),
              testing::ContainsRegex("Float: 0.*Passed: 1.*Not Passed.*disp: 0.030.*Passed: 2.*CALIBRATED! = 10.019"));
}

TEST(DynamicsHysteresis, SwitchesAfterItsEpochs) {
  ExtraParams extra;
  EXPECT_FALSE(DynamicsHysteresis(extra).Step(0, 4));
  extra[Extra::StaticSwitchEpochs] = 3;
  extra[Extra::StaticSwitchSpeed] = 0.5;
  DynamicsHysteresis hysteresis(extra);
  std::vector<int> changes;
  for (const double speed : {0.2, 0.2, 2.0, 0.2, 0.2, 0.2, 2.0, 2.0, 2.0, 2.0}) {
    changes.push_back(hysteresis.Step(speed, 4).value_or(-1));
  }
  EXPECT_THAT(changes, testing::ElementsAre(-1, -1, -1, -1, 0, -1, -1, -1, 4, -1));
}

class Preparation : public testing::Test {
 protected:
  static RoverSatMeasurement Measured(GnssSystem system) {
    return {.number = SvNumber(system, 4),
            .azimuthDegrees = 270,
            .state = {.position = {2e7, 0, 0}, .clockOffset = 1e-4, .groupDelay = 1e-8},
            .ca = {.travelTime = 0.07, .carrierPhase = 1000},
            .l1p = {.travelTime = 0.071, .carrierPhase = 2000},
            .l2p = {.travelTime = 0.072, .carrierPhase = 3000}};
  }

  RoverEpoch Prepare(const RoverRawEpoch& raw, const BaseEpoch& base = {}) {
    RoverEpoch rover;
    RoverPreparation(configuration_, fed_.source->Ephemerides()).PrepareRoverEpoch(raw, base, rover);
    return rover;
  }

  EngineConfiguration configuration_;
  test::FedSource fed_;
};

TEST_F(Preparation, TakesOutTheClockOnEachSystemsFrequencies) {
  RoverRawEpoch raw;
  for (const auto system : {GnssSystem::Gps, GnssSystem::Sbas, GnssSystem::Glonass})
    raw.satellites.push_back(Measured(system));
  raw.satellites[1].l2p = {};
  const SvIndex gps(4), sbas(36), glonass(68);
  const RoverEpoch rover = Prepare(raw);
  EXPECT_EQ(rover.sets.carrier.l1, SvSet({gps, sbas, glonass}));
  EXPECT_EQ(rover.sets.code.l2, SvSet({gps, glonass}));
  EXPECT_DOUBLE_EQ(rover.satellites[gps].azimuth, 1.5 * kPi);
  EXPECT_NEAR(rover.satellites[gps].signal.l1.code, 0.0701 * kSpeedOfLight, 1e-6);
  EXPECT_NEAR(rover.satellites[gps].signal.l2.carrier, 3000 + 122760, 1e-6);
  EXPECT_NEAR(rover.satellites[glonass].signal.l1.carrier, 1000 + 160200, 1e-6);

  raw.satellites[1].l1p = {};
  configuration_.dataIn.useP1Slot = configuration_.ppTst.roverOnly = true;
  configuration_.main.useGlonass = false;
  const RoverEpoch alone = Prepare(raw);
  ASSERT_EQ(alone.satellites.Present(), SvSet{gps});
  EXPECT_NEAR(alone.satellites[gps].signal.l1.code, (0.0711 - 1e-8) * kSpeedOfLight, 1e-6);
  EXPECT_NEAR(alone.satellites[gps].signal.l1.carrier, 1000 + 157542 - 15.7542, 1e-6);
  EXPECT_NEAR(alone.satellites[gps].signal.l2.code, 0.0721 * kSpeedOfLight - 4.9374152, 1e-6);
}

TEST_F(Preparation, UsesTheEphemerisOfTheBase) {
  const sky::SimulatedSky sky{.start = sky::kEphemerisChange - std::chrono::seconds(20), .broadcastError = 3};
  const sky::Recording recording = sky.Record({.track = sky::StandAt(sky::PlaceAt(48, 11, 500))}, 25);
  std::vector<RoverRawEpoch> epochs;
  for (const sky::Epoch& epoch : recording.epochs) {
    fed_.Feed(epoch, recording);
    if (const auto taken = fed_.Take()) epochs.push_back(*taken);
  }
  const RoverSatMeasurement& before = epochs.front().satellites[0];
  const RoverSatMeasurement& after = epochs.back().satellites[0];
  ASSERT_EQ(before.number, after.number);
  ASSERT_NE(before.state.issue, after.state.issue);

  const SvIndex sv = ToSvIndex(after.number);
  BaseEpoch base;
  base.satellites.Add({.sv = sv, .issue = before.state.issue});
  const auto old = fed_.source->Ephemerides().ComputeSatellite(
      after.number, epochs.back().time.Minus(after.ca.travelTime), before.state.issue);
  EXPECT_NEAR(Prepare(epochs.back(), base).satellites[sv].signal.l1.code,
              (after.ca.travelTime + old->clockOffset) * kSpeedOfLight, 1e-6);
  EXPECT_GT(std::abs(old->clockOffset - after.state.clockOffset) * kSpeedOfLight, 0.01);

  base.satellites[sv].issue = (after.state.issue + 100) % 256;
  EXPECT_FALSE(Prepare(epochs.back(), base).satellites.Has(sv));
}

}  // namespace
}  // namespace plotvista::engine
