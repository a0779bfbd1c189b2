#include "tools/sky/simulated_sky.h"

#include <gtest/gtest.h>

#include <sstream>

#include "base/text.h"
#include "tests/support/rinex/rinex_writer.h"
#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tools/sky/constellation.h"
#include "tools/sky/orbit_arc.h"
#include "tools/sky/rinex.h"
#include "tools/sky/rtcm3.h"
#include "tools/sky/sky_view.h"

namespace plotvista::sky {
namespace {

using namespace std::chrono_literals;

const Ecef kPlace = PlaceAt(43.7384, 7.4246, 90);

struct JudgedEpoch {
  bool fixed;
  double error;
};

/// RTKLIB's rnx2rtkp, with all its models on, judges the simulated measurements.
class SimulatedSkyJudged : public testing::Test {
 protected:
  std::vector<JudgedEpoch> Solve(const Station& rover, int epochCount, std::vector<std::string> options) {
    const Recording recording = sky_.Record(rover, epochCount);
    test::WriteText(Path("rover.obs"), FormatRinexObservations(recording.epochs));
    test::WriteText(Path("nav.rnx"), FormatRinexNavigation(recording.navigation));
    test::WriteText(Path("models.conf"), "pos1-ionoopt=brdc\npos1-tropopt=saas\nout-timeform=tow\n");
    std::vector<std::string> command{"rnx2rtkp", "-k", Path("models.conf"), "-e", "-m", "15", Path("rover.obs")};
    command.insert(command.end(), options.begin(), options.end());
    command.push_back(Path("nav.rnx"));

    std::vector<JudgedEpoch> epochs;
    std::istringstream output(test::RunCommand(command).output);
    for (std::string line; std::getline(output, line);) {
      int week = 0, quality = 0;
      double seconds = 0;
      Ecef at;
      if (!(std::istringstream(line) >> week >> seconds >> at.x >> at.y >> at.z >> quality)) continue;
      const Instant time = AtWeek(week, std::chrono::seconds(std::lround(seconds)));
      epochs.push_back({quality == 1, Length(at - sky_.TruePosition(rover, time))});
    }
    EXPECT_EQ(std::ssize(epochs), epochCount);
    return epochs;
  }

  /// The base goes through its RTCM stream and convbin.
  std::vector<JudgedEpoch> SolveRtk(const Station& rover, const Station& base, int epochCount) {
    const Recording recording = sky_.Record(base, epochCount);
    const Ecef at = base.track(0);
    BaseStationEncoder encoder(at);
    std::string stream;
    for (const Epoch& epoch : recording.epochs) stream += AsText(encoder.Encode(epoch, recording.navigation));
    test::WriteText(Path("base.rtcm3"), stream);
    const CalendarTime date = ToGpsCalendar(sky_.start);
    test::RunCommand({"convbin", "-r", "rtcm3", "-tr", Format("%d/%d/%d", date.year, date.month, date.day), "12:00:00",
                      "-v", "3.04", "-o", Path("base.obs"), Path("base.rtcm3")});
    const Result<std::vector<Epoch>> decoded = ReadRinexObservations(Path("base.obs"));
    EXPECT_TRUE(decoded && Length(decoded->front().position.value_or(Ecef{}) - at) < 2e-4) << decoded.Error().message;
    return Solve(rover, epochCount,
                 {Path("base.obs"), "-p", "2", "-f", rover.dualFrequency ? "2" : "1", "-r", Format("%.4f", at.x),
                  Format("%.4f", at.y), Format("%.4f", at.z)});
  }

  std::string Path(std::string_view name) const { return folder_ / name; }

  SimulatedSky sky_;
  test::TempFolder folder_;
};

TEST_F(SimulatedSkyJudged, CodeWithoutNoiseGivesTheTruthOnAnyDateAndPlace) {
  const std::pair<Instant, Ecef> cases[] = {{kWeekEnd - 10s, kPlace},
                                            {kEphemerisChange - 10s, PlaceAt(-33.9, -70.7, 600)},
                                            {FromUtc({2008, 5, 26, 3, 0, 0}), PlaceAt(35.9, 138.4, 1000)}};
  for (const auto& [start, place] : cases) {
    sky_.start = start;
    Station rover{.track = CircleAround(place, 50, 10), .noise = kNoNoise};
    rover.faults.clockJumps = {{.at = 5s}};
    // What remains is the difference between the two models of the troposphere.
    for (const JudgedEpoch& epoch : Solve(rover, 20, {"-p", "0"})) EXPECT_LT(epoch.error, 0.3);
  }
}

TEST_F(SimulatedSkyJudged, AWalkFixesAgainstTheBaseStream) {
  sky_.start = kWeekEnd - 60s;
  sky_.broadcastError = 2;
  sky_.satelliteErrors = {{{.prn = sky_.Observe({StandAt(kPlace)}, sky_.start).observations[0].prn}, 5}};
  const Horizon horizon(kPlace);
  const Station base{.track = StandAt(horizon.Offset({800, -600, 20})), .seed = 2};
  const Station rover{.track = WalkAlong({{kPlace, 10}, {horizon.Offset({40, 30, 2})}}, 1.4, true)};
  int fixed = 0;
  for (const JudgedEpoch& epoch : SolveRtk(rover, base, 120)) {
    fixed += epoch.fixed;
    EXPECT_LT(epoch.error, epoch.fixed ? 0.03 : 3);
  }
  EXPECT_GT(fixed, 90);
}

TEST(SimulatedSky, SatellitesAreEnoughEverywhereAndOrbitsRunOn) {
  const SimulatedSky sky;
  for (const double latitude : {-70, 0, 44, 89}) {
    const Ecef place = PlaceAt(latitude, 7, 0);
    for (const Epoch& epoch : sky.Record({StandAt(place)}, 48, 30min).epochs) {
      EXPECT_GE(epoch.observations.size(), 7u);
      EXPECT_LT(ComputeDilution(SortByElevation(epoch, sky.Broadcast(epoch.time), place))->position, 4);
    }
  }
  for (const Instant change : {kEphemerisChange, kWeekEnd - 1h, FromGpsCalendar({2070, 1, 1, 1})}) {
    for (int prn = 1; prn <= kSimulatedSatelliteCount; ++prn) {
      const Ephemeris before = NominalEphemeris(prn, change - 1s);
      const Ephemeris after = NominalEphemeris(prn, change);
      EXPECT_NE(before.iode, after.iode);
      EXPECT_LT(Length(ComputeSatellite(before, change).position - ComputeSatellite(after, change).position), 1e-3);
      EXPECT_NEAR(ComputeSatellite(before, change).clock, ComputeSatellite(after, change).clock, 1e-3 / kSpeedOfLight);
    }
  }
}

TEST(SimulatedSky, QuickOrbitsAreThoseOfTheEphemerides) {
  for (int prn = 1; prn <= kSimulatedSatelliteCount; ++prn) {
    for (const Millis after : {0ms, 1ms, 4200ms, 150000ms, 299999ms}) {
      const Instant time = kEphemerisChange + after;
      const SatelliteState exact = ComputeSatellite(NominalEphemeris(prn, time), time, -0.08);
      const SatelliteState quick = OrbitArc::At(prn, time).Satellite(time, -0.08);
      EXPECT_LT(Length(quick.position - exact.position), 1e-6);
      EXPECT_NEAR(quick.clock, exact.clock, 1e-6 / kSpeedOfLight);
    }
  }
}

TEST(SimulatedSky, DopplerAndSecondFrequencyAgreeWithTheFirstCarrier) {
  const Station station{.track = CircleAround(kPlace, 500, 20), .noise = kNoNoise, .dualFrequency = true};
  const std::vector<Epoch> epochs = SimulatedSky().Record(station, 3, 100ms).epochs;
  for (std::size_t i = 0; i < epochs[1].observations.size(); ++i) {
    const auto& [prn, l1, l2] = epochs[1].observations[i];
    EXPECT_NEAR((epochs[0].observations[i].l1.phase - epochs[2].observations[i].l1.phase) / 0.2, l1.doppler, 0.2);
    // The Melbourne-Wuebbena combination leaves whole cycles, once the code is freed of the group delay.
    const double groupDelay = kSpeedOfLight * NominalEphemeris(prn, epochs[1].time).tgd * kL1Frequency / kL2Frequency;
    const double code = (kL1Frequency * l1.code + kL2Frequency * l2->code) / (kL1Frequency + kL2Frequency) - groupDelay;
    EXPECT_NEAR(std::remainder(l1.phase - l2->phase - code * (kL1Frequency - kL2Frequency) / kSpeedOfLight, 1), 0,
                1e-3);
  }
}

TEST(SimulatedSky, FaultsChangeOnlyWhatTheyName) {
  const SimulatedSky sky;
  const Station sound{StandAt(kPlace)};
  const std::vector<Epoch> clean = sky.Record(sound, 4).epochs;
  const auto prn = [&](int index) { return clean[0].observations[index].prn; };
  Station faulty = sound;
  faulty.faults = {.slips = {{prn(0), 1s, 3, true}, {prn(1), 2s}},
                   .outages = {{kAllSatellites, 4s, 5s}},
                   .codeErrors = {{{prn(2), 1s, 2s}, 100}},
                   .weakSignals = {{{prn(3), 2s}}}};

  std::vector<Epoch> expected = clean;
  for (int second : {1, 2, 3}) expected[second].observations[0].l1.phase += 3;
  expected[1].observations[0].l1.lossOfLock = true;
  expected[1].observations[2].l1.code += 100;
  for (int second : {2, 3}) {
    expected[second].observations[1].l1.phase += 1;
    expected[second].observations[3].l1.strength = 30;
  }

  const std::vector<Epoch> epochs = sky.Record(faulty, 6).epochs;
  for (std::size_t i = 0; i < expected.size(); ++i) EXPECT_EQ(epochs[i].observations, expected[i].observations) << i;
  EXPECT_TRUE(epochs[4].observations.empty());
  const Signal back = epochs[5].observations[4].l1;
  EXPECT_TRUE(back.lossOfLock);
  EXPECT_GT(std::abs(back.phase - sky.Observe(sound, epochs[5].time).observations[4].l1.phase), 0.9);
}

TEST(SimulatedSky, AClockJumpInTheCodeAloneStillMovesTheInstantOfTheCarrier) {
  const SimulatedSky sky;
  const auto observe = [&](std::vector<ClockJump> jumps) {
    const Station station{
        .track = StandAt(PlaceAt(48, 11, 500)), .clockDrift = 0, .faults = {.clockJumps = std::move(jumps)}};
    return sky.Observe(station, sky.start).observations.front().l1;
  };
  const Signal steady = observe({});
  const Signal jumped = observe({{.codeOnly = true}});
  EXPECT_EQ(jumped.code, observe({{.codeOnly = false}}).code);
  EXPECT_NEAR(jumped.phase - steady.phase, steady.doppler * 1e-3, 1e-3);
}

}  // namespace
}  // namespace plotvista::sky
