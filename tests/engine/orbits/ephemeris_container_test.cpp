#include "engine/orbits/ephemeris/ephemeris_container.h"

#include <gtest/gtest.h>

#include <thread>

namespace plotvista::engine {
namespace {

constexpr int kWeek = 2400;
constexpr SvNumber kGps(7);
constexpr SvNumber kGlonass(34);
constexpr SvNumber kSbas(65);

GpsEphemeris Gps(int toe, int issue) {
  return {.week = kWeek,
          .timeOfWeek = toe,
          .issue = issue,
          .quality = 2,
          .toc = toe,
          .af0 = 1e-4,
          .af1 = 1e-11,
          .groupDelay = -5e-9,
          .toe = toe,
          .sqrtA = 5153.6,
          .eccentricity = 0.01,
          .m0 = 0.3,
          .i0 = 0.31};
}

GloEphemeris Glonass() {
  return {.week = kWeek,
          .timeOfWeek = 22 * 3600 + 13 * 60,
          .channel = -1,
          .tb = 3600,
          .leapSeconds = 18,
          .position = {9364739, -15908797, -17614389},
          .velocity = {-267.867, 2398.532, -2307.656}};
}

std::optional<int> IssueAt(const EphemerisContainer& container, double seconds, std::optional<int> issue = {}) {
  const auto state = container.ComputeSatellite(kGps, {kWeek, seconds}, issue);
  return state ? std::optional(state->issue) : std::nullopt;
}

TEST(EphemerisContainer, ChoosesTheNearestEphemerisOrTheIssueAskedFor) {
  EphemerisContainer container;
  container.AddEphemeris(kGps, Gps(7200, 1));
  container.AddEphemeris(kGps, Gps(14400, 2));
  container.AddEphemeris(kGps, Gps(14400, 3));
  EXPECT_EQ(IssueAt(container, 10800), 1);
  EXPECT_EQ(IssueAt(container, 10801), 2);
  EXPECT_EQ(IssueAt(container, 14400, 1), 1);
  EXPECT_EQ(IssueAt(container, 14400.5, 1), std::nullopt);
  EXPECT_EQ(IssueAt(container, 14400, 3), std::nullopt);
  EXPECT_FALSE(container.ComputeSatellite(kGps, {kWeek + 1, 7200}));
  EXPECT_FALSE(container.ComputeSatellite(SvNumber(8), {kWeek, 7200}));
  EXPECT_FALSE(container.ComputeSatellite(kSbas, {0, 0}));

  const SatelliteState state = container.ComputeSatellite(kGps, {kWeek, 7200}).value();
  EXPECT_EQ(state.groupDelay, -5e-9);
  EXPECT_EQ(state.quality, 2);
}

TEST(EphemerisContainer, ASixthEphemerisReplacesTheEarliest) {
  EphemerisContainer container;
  for (const int issue : {3, 2, 4, 5, 6, 1}) container.AddEphemeris(kGps, Gps(100 * issue, issue));
  for (int issue = 1; issue <= 6; ++issue) EXPECT_EQ(IssueAt(container, 0, issue).has_value(), issue != 2) << issue;
}

TEST(EphemerisContainer, RefusesInvalidEphemeridesButNotesTheGlonassChannel) {
  EphemerisContainer container;
  for (const auto spoil : {+[](GpsEphemeris& e) { e.health = 1; }, +[](GpsEphemeris& e) { e.sqrtA = 4800; },
                           +[](GpsEphemeris& e) { e.toe = kSecondsPerWeek; }, +[](GpsEphemeris& e) { e.af0 = NAN; }}) {
    GpsEphemeris ephemeris = Gps(0, 1);
    spoil(ephemeris);
    EXPECT_FALSE(container.AddEphemeris(kGps, ephemeris));
  }
  EXPECT_FALSE(container.AddEphemeris(kGlonass, Gps(0, 1)));
  EXPECT_FALSE(container.AddEphemeris(kSbas, SbasEphemeris{.velocity = {41, 0, 0}}));
  EXPECT_FALSE(container.AddEphemeris(kGlonass, GloEphemeris{.channel = -7}));
  EXPECT_EQ(container.GetGloChannel(kGlonass), -7);
  EXPECT_EQ(container.GetGloChannel(SvNumber(2)), 0);
  EXPECT_TRUE(container.AddEphemeris(kGlonass, Glonass()));
}

TEST(Orbits, GpsRunsOnAcrossTheEndOfTheWeek) {
  GpsEphemeris ofNextWeek = Gps(0, 1);
  ofNextWeek.timeOfWeek = kSecondsPerWeek - 7200;
  for (const GpsEphemeris& ephemeris : {Gps(kSecondsPerWeek - 3600, 1), ofNextWeek}) {
    EphemerisContainer container;
    container.AddEphemeris(kGps, ephemeris);
    const SatelliteState before = container.ComputeSatellite(kGps, {kWeek, kSecondsPerWeek - 0.5}).value();
    const SatelliteState after = container.ComputeSatellite(kGps, {kWeek + 1, 0.5}).value();
    EXPECT_LT(Distance(after.position - before.position, (before.velocity + after.velocity) / 2), 0.001);
    EXPECT_NEAR(after.clockOffset, before.clockOffset, 2e-11);
  }
}

TEST(Orbits, GlonassReferenceIsMoscowTimeAndPerturbationsCanBeLeftOut) {
  GloEphemeris ephemeris = Glonass();
  EXPECT_EQ(GloEphemerisRefTime(ephemeris), (GpsTime{kWeek, 22 * 3600 + 18}));
  ephemeris.timeOfWeek = 60;
  EXPECT_EQ(GloEphemerisRefTime(ephemeris), (GpsTime{kWeek - 1, kSecondsPerWeek - 2 * 3600 + 18}));

  // The earth's flattening moves a satellite by some 20 m in a quarter of an hour.
  const double time = GloEphemerisRefTime(ephemeris).seconds + 900;
  const Vector3 perturbed = ComputeGloSatellite(ephemeris, time).position;
  ephemeris.smallClockTerm = GloEphemeris::kUnperturbedMark;
  EXPECT_NEAR(Distance(ComputeGloSatellite(ephemeris, time).position, perturbed), 28, 14);
}

TEST(Orbits, SbasIsExtrapolatedAcrossMidnight) {
  EphemerisContainer container;
  container.AddEphemeris(kSbas, SbasEphemeris{.week = kWeek,
                                              .timeOfWeek = 10,
                                              .issue = 9,
                                              .t0 = 86384,
                                              .position = {4e7, 1e7, 0},
                                              .velocity = {1, 0, 0},
                                              .acceleration = {0, 0, 0.01},
                                              .aGf0 = 1e-7,
                                              .aGf1 = 1e-10});
  const SatelliteState state = container.ComputeSatellite(kSbas, {kWeek, 30}, 9).value();
  EXPECT_LT(Distance(state.position, {4e7 + 46, 1e7, 10.58}), 1e-6);
  EXPECT_LT(Distance(state.velocity, {1, 0, 0.46}), 1e-6);
  EXPECT_DOUBLE_EQ(state.clockOffset, 1.046e-7);
  EXPECT_FALSE(container.ComputeSatellite(kSbas, {kWeek, 345}));
}

TEST(EphemerisContainerThreads, AComputationNeverSeesAHalfFiledEphemeris) {
  const auto numbered = [](int i) {
    GpsEphemeris ephemeris = Gps(i, i % 256);
    ephemeris.groupDelay = ephemeris.issue * 1e-9;
    return ephemeris;
  };
  EphemerisContainer container;
  container.AddEphemeris(kGps, numbered(0));
  const std::jthread filer([&] {
    for (int i = 1; i < 7000; ++i) container.AddEphemeris(kGps, numbered(i));
  });
  for (int i = 0; i < 2000; ++i) {
    const SatelliteState state = container.ComputeSatellite(kGps, {kWeek, 0}).value();
    ASSERT_EQ(state.groupDelay, state.issue * 1e-9);
  }
}

}  // namespace
}  // namespace plotvista::engine
