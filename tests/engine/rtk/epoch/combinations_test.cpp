// The bands, systems, combinations and network corrections from which the updates are assembled.

#include <gmock/gmock.h>

#include "engine/rtk/epoch/atmosphere_modes.h"
#include "tests/engine/rtk/epoch/core_rig.h"

namespace plotvista::engine {
namespace {

using testing::HasSubstr;
using testing::Not;

/// Delays the rover's signals: `ionosphere` as on L1, both in metres.
void Delay(RoverSatellite& satellite, double ionosphere, double geometric = 0) {
  for (const Band band : kBands) {
    const double dispersive = ionosphere * (band == Band::L1 ? 1 : kGpsBandRatioSquared);
    satellite.signal[band].code += geometric + dispersive;
    satellite.signal[band].carrier += (geometric - dispersive) * GpsFrequency(band) / kSpeedOfLight;
  }
}

/// Within -1 to 1, and different for each satellite.
double Pattern(SvIndex sv) { return std::sin(2.4 * sv.Value()); }

TEST(BothBands, FixWithinAFewEpochsAndStayFixedInEveryCombination) {
  const std::pair<const char*, void (*)(SuppSettings&)> variants[] = {
      {"default", [](SuppSettings&) {}},
      {"preset alpha", [](SuppSettings& supp) { supp.presetAlpha = 0.5; }},
      {"computed alpha",
       [](SuppSettings& supp) {
         supp.carrierCombination = 2;
         supp.decorrIonospherePpm = supp.decorrOrbitPpm = 2;
       }},
      {"adaptive noise", [](SuppSettings& supp) { supp.rAdaptation = true; }},
  };
  for (const auto& [name, configure] : variants) {
    SCOPED_TRACE(name);
    CoreRig rig({3000, 3000, 20});
    rig.UseBothBands();
    configure(rig.configuration.supp);
    EXPECT_LE(rig.RunUntilFixed(), 8);

    const auto last = rig.Run(20);
    EXPECT_EQ(last.status, RtkStatus::Fixed);
    EXPECT_LT(last.error, 0.02);
    EXPECT_EQ(last.carrier.l2.count, last.satellites.Count());
    EXPECT_EQ(last.fixedAmbiguities.l2, last.satellites.Count());
    EXPECT_FALSE(rig.Context().lastReset);
  }
}

TEST(BothBands, TheCodeBiasBetweenThemIsLearnt) {
  CoreRig rig;
  rig.UseBothBands();
  rig.tamper = [](RtkEpoch& pair) {
    for (RoverSatellite& satellite : pair.rover.satellites) satellite.signal.l2.code += 4;
  };
  EXPECT_LT(rig.Run(30).error, 0.02);
  EXPECT_NEAR(ReportPhaseCenterAndCodeBias(rig.Context().rtkFilter.states).codeBias, 4, 0.3);
}

TEST(IonoFree, IgnoresAnyIonosphereThroughAClockJumpAndAnEarlierSlipOnL2) {
  CoreRig rig({20000, 0, 0});
  rig.UseBothBands();
  rig.base.noise = rig.rover.noise = sky::kNoNoise;
  rig.rover.faults.clockJumps = {{.at = std::chrono::seconds(10)}};
  rig.configuration.main.ionoFreeOnly = true;
  rig.tamper = [&](RtkEpoch& pair) {
    for (RoverSatellite& satellite : pair.rover.satellites) {
      Delay(satellite, Pattern(satellite.sv) * (3 + 0.1 * sky::InSeconds(rig.Elapsed())));
      satellite.signal.l2.slipCount = 7;
    }
  };
  rig.Run();
  rig.TakeLog();

  const auto last = rig.Run(30);
  EXPECT_EQ(last.status, RtkStatus::Float);
  EXPECT_LT(last.error, 0.03);
  EXPECT_EQ(last.carrier.l1.count, last.satellites.Count());
  EXPECT_EQ(last.carrier.l2.count + last.code.l2.count, 0);
  EXPECT_TRUE(rig.Context().rtkFilter.states.layout.ionoStates.Empty());
  EXPECT_THAT(rig.TakeLog(), Not(HasSubstr("[-N1")));
}

TEST(Glonass, ServesAsFloatWhileItsChannelBiasesAreLearnt) {
  CoreRig rig;
  rig.UseBothBands();
  const std::vector<SvIndex> highest = rig.Highest();
  rig.asGlonass = {highest[1], highest[3]};
  const SvIndex biased(GnssSystem::Glonass, highest[1].Offset());
  rig.tamper = [&](RtkEpoch& pair) { pair.rover.satellites[biased].signal.l1.code += 8; };

  const auto last = rig.Run(60);
  EXPECT_EQ(last.status, RtkStatus::Fixed);
  EXPECT_LT(last.error, 0.02);
  EXPECT_EQ(last.carrier.l1.count, last.fixedAmbiguities.l1 + 2);
  EXPECT_EQ(last.carrier.l2.count, last.fixedAmbiguities.l2 + 2);
  EXPECT_NEAR(last.codeResiduals.Of(biased).value_or(8), 0, 1);
}

TEST(Sbas, RangesOnlyWhenItsOrbitHasProvedSteadyOrIsNotWatched) {
  for (const bool watched : {true, false}) {
    CoreRig rig;
    rig.configuration.extra[Extra::NoSbasGeoTracking] = !watched;
    const SvIndex model = rig.Highest()[0];
    const SvIndex geo = *SvIndex::FromSbasPrn(123);
    const auto addCopy = [&](auto& epoch) {
      auto copy = epoch.satellites[model];
      copy.sv = geo;
      epoch.satellites.Add(copy);
      epoch.sets.code.l1.Set(geo);
      epoch.sets.carrier.l1.Set(geo);
    };
    rig.tamper = [&](RtkEpoch& pair) {
      addCopy(pair.rover);
      addCopy(pair.base);
      pair.base.satellites[geo].issue = rig.Elapsed() < std::chrono::seconds(5) ? 1 : 2;
    };
    EXPECT_EQ(rig.Run(5).satellites.Test(geo), !watched);
    EXPECT_TRUE(rig.Run().satellites.Test(geo));
  }
}

TEST(AtmosphereModes, SwitchWithHysteresis) {
  CoreRig rig;
  RtkFilter& filter = rig.Context().rtkFilter;
  struct Step {
    double km;
    double climb;
    bool ionosphere;
    bool troposphere;
    bool longBaseline;
  };
  const Step steps[] = {
      {1.9, 0, false, false, false}, {2.5, 90, false, false, false}, {3.1, 101, true, true, false},
      {2.0, 51, true, true, false},  {7.4, 49, true, false, false},  {201, 0, true, true, false},
      {203, 0, false, true, true},   {199, 0, false, true, true},    {197, 0, true, true, false},
  };
  for (const Step& step : steps) {
    SCOPED_TRACE(step.km);
    updateIonoMode(filter, step.km, {});
    updateTropoMode(filter, step.km, step.climb, {});
    EXPECT_EQ(filter.tuning.ionosphereEstimation, step.ionosphere);
    EXPECT_EQ(filter.tuning.troposphereEstimation, step.troposphere);
    EXPECT_EQ(filter.longBaseline, step.longBaseline);
  }
  EXPECT_DOUBLE_EQ(ionospherePpmFor(3, 0), 2);
  EXPECT_DOUBLE_EQ(ionospherePpmFor(3, 10), 2.3);
  EXPECT_DOUBLE_EQ(ionospherePpmFor(30, 9), 10);
}

TEST(OrbitVariances, FollowTheLengthUntilTheDirectionOfFlightIsKnown) {
  const SvIndex sv(4);
  RoverEpoch rover;
  rover.satellites.Add({.sv = sv, .satPosition = {0, -4000, 26e6}});
  rover.sets.code.l1 = {sv};
  ExtraParams extra;
  extra[Extra::OrbitErrorMode] = 0;
  // 10 km along the satellite's track, 20,000 km below it.
  const OrbitVariances::Stations stations = {{0, 0, 6e6}, {0, 1e4, 6e6}, 1e4};
  OrbitVariances variances;
  const auto sigma = [&] {
    variances.computeOrbitVariances(rover, stations, {sv}, extra);
    return std::sqrt(variances.Values()[sv]) * kL1Wavelength;
  };

  EXPECT_NEAR(sigma(), 0.001, 1e-9);
  rover.satellites[sv].satPosition.y = 0;
  EXPECT_NEAR(sigma(), 8 * 1e4 / 2e7, 1e-6);
  EXPECT_NEAR(sigma(), 0.001, 1e-9);
}

/// A rover 30 km out, under an ionosphere of up to 6 cm and orbit errors of up to 2 mm that a network knows.
class Network : public testing::Test {
 protected:
  Network() {
    rig_.UseBothBands();
    rig_.sky.ionosphere.reset();
    rig_.base.noise = rig_.rover.noise = sky::kNoNoise;
    rig_.configuration.supp.ionospherePpm = 4;
    rig_.tamper = [this](RtkEpoch& pair) {
      NetworkCorrectionBlock& block = pair.network = {.kind = NetworkKind::Mac};
      for (RoverSatellite& satellite : pair.rover.satellites) {
        const double ionosphere = 0.06 * Pattern(satellite.sv);
        const double geometric = 0.001 * Pattern(satellite.sv);
        Delay(satellite, ionosphere, geometric);
        // The network's corrections have a common part that means nothing.
        block.iono[satellite.sv] = ionosphere + 5 + (wild_.Test(satellite.sv) ? 1 : 0);
        block.geo[satellite.sv] = geometric - 3;
      }
      block.allSet = block.ionoSet = block.geoSet = pair.rover.satellites.Present() & covered_;
    };
  }

  char LetterOf(SvIndex sv, const std::string& log) const {
    const std::string_view label = "[Mac Usage: ";
    return log.at(log.rfind(label) + label.size() + sv.Offset());
  }

  CoreRig rig_{{30000, 0, -70}};
  SvSet covered_ = SvSet::All();
  SvSet wild_;
};

TEST_F(Network, TakesTheErrorsOutOfBothBands) {
  rig_.RunUntilFixed();
  const auto last = rig_.Run(5);
  EXPECT_LT(last.error, 0.01);
  EXPECT_LT(last.carrier.l1.rms + last.carrier.l2.rms, 0.002);
  EXPECT_LT(last.code.l1.rms + last.code.l2.rms, 0.01);
}

TEST_F(Network, IsIgnoredWithFewerThanFiveSatellites) {
  const std::vector<SvIndex> highest = rig_.Highest();
  covered_ = {highest[0], highest[1], highest[2], highest[3]};
  EXPECT_GT(rig_.Run().code.l2.rms, 0.02);
  EXPECT_THAT(rig_.TakeLog(), Not(HasSubstr("Usage")));
}

TEST_F(Network, LimitsAWildCorrectionAndRestartsTheIonosphereOfASatelliteThatLosesItsCorrection) {
  const std::vector<SvIndex> highest = rig_.Highest();
  rig_.Run(3);
  rig_.TakeLog();
  wild_ = {highest[1]};
  covered_.Reset(highest[2]);
  rig_.Run();

  const std::string log = rig_.TakeLog();
  EXPECT_EQ(LetterOf(highest[0], log), 'F');
  EXPECT_EQ(LetterOf(highest[1], log), 'O');
  EXPECT_EQ(LetterOf(highest[2], log), 'n');
  EXPECT_LT(rig_.Context().ionosphere.KlobucharCorrectionSets().roverMinusBase(highest[1]), 0.2);
  for (int i = 0; i < 3; ++i) {
    char removal[20];
    std::snprintf(removal, sizeof removal, "[-Iono : %2d]", highest[i].DisplayNumber());
    EXPECT_EQ(testing::Value(log, HasSubstr(removal)), i > 0);
    EXPECT_EQ(rig_.Context().rtkFilter.scales.covarScale[highest[i]] > 1, i > 0);
  }
}

}  // namespace
}  // namespace plotvista::engine
