#include <gtest/gtest.h>

#include "core/geodesy/earth_models.h"
#include "core/geodesy/sun_moon.h"
#include "platform/time/week_time.h"
#include "tests/support/geodesy/judges.h"
#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

TEST(EarthModels, TablesAreWhatTheGeneratorWrites) {
  const TempFolder folder;
  const CommandResult result =
      RunCommand({"python3", SourcePath("tools/earth_models/generate.py"), "--output", folder.Path()});
  ASSERT_EQ(result.exitCode, 0) << result.errors;
  for (const char* table : {"geoid.csv", "declination.csv", "declination_change.csv"}) {
    EXPECT_EQ(ReadText(folder / table), ReadText(SourcePath("data/earth_models") / table)) << table;
  }
}

TEST(Geoid, AgreesWithProjAtEveryNode) {
  Rows nodes;
  for (double latitude = -90; latitude <= 90; latitude += 10) {
    for (double longitude = -180; longitude < 180; longitude += 10) nodes.push_back({longitude, latitude, 0, 0});
  }
  for (const auto& node : AskForNumbers("cct +proj=vgridshift +grids=egm96_15.gtx +multiplier=1", nodes)) {
    EXPECT_NEAR(GetGeoidHeight(Degrees(node.at(1), node.at(0))), node.at(2), 0.501) << node[1] << ' ' << node[0];
  }
}

TEST(Geoid, InterpolatesAcrossTheTablesEdges) {
  const auto at = [](double latitude, double longitude) { return GetGeoidHeight(Degrees(latitude, longitude)); };
  EXPECT_FLOAT_EQ(at(45, -5), (at(40, 350) + at(50, 350) + at(40, 0) + at(50, 0)) / 4);
  EXPECT_EQ(GetGeoidHeight({static_cast<float>(-kHalfPi), -1e-17}), -30);
  const float first = at(5, 85);
  EXPECT_EQ(at(5.015, 85.015), first);
  EXPECT_NE(at(5.025, 85.025), first);
}

TEST(MagneticVariation, IsNearTheWorldMagneticModel) {
  const struct {
    const char* city;
    double latitude, longitude, degrees;
  } wmm2025[] = {
      // For 2026-12-26, GPS week 2450
      {"London", 51.5, -0.1, 1.25},           {"Denver", 39.7, -105, 7.48},    {"New York", 40.7, -74, -12.46},
      {"Tokyo", 35.7, 139.7, -7.95},          {"Sydney", -33.9, 151.2, 12.84}, {"Cape Town", -33.9, 18.4, -26.82},
      {"Buenos Aires", -34.6, -58.4, -10.29}, {"Delhi", 28.6, 77.2, 1.33},     {"Wellington", -41.3, 174.8, 23.32},
  };
  for (const auto& c : wmm2025) {
    EXPECT_NEAR(ToDegrees(ComputeMagneticVariation(Degrees(c.latitude, c.longitude), 2450)), c.degrees, 1.5) << c.city;
  }
  EXPECT_FLOAT_EQ(ComputeMagneticVariation(Degrees(50, 0), 1040), -0.050f);
  // Between these nodes the declination passes through pi, not through 0.
  EXPECT_GT(std::abs(ComputeMagneticVariation(Degrees(90, 205), 1040)), 3);
}

TEST(SunAndMoon, AreNearPyEphem) {
  const struct {
    int latitude, longitude, week, seconds;
    double sunAzimuth, sunAltitude, moonAzimuth, moonAltitude;
  } pyEphem414[] = {
      {-39, 23, 2430, 298140, 355.8, 34.0, 272.8, -26.0}, {-42, -145, 2461, 152340, 66.9, 30.1, 66.0, 24.3},
      {27, -38, 2428, 511500, 297.6, -8.9, 166.8, 34.0},  {-38, -45, 2499, 169680, 231.1, -11.1, 242.2, 6.6},
      {1, -40, 2427, 25200, 65.3, -24.0, 62.0, 5.2},      {-43, 131, 2480, 366060, 325.7, 19.2, 183.9, -41.3},
      {64, -52, 2443, 381300, 106.5, -9.5, 142.2, 18.8},  {56, -36, 2422, 243120, 273.1, 26.0, 327.5, -25.3},
      {11, -176, 2411, 538320, 272.1, 5.0, 70.7, 50.5},   {50, -97, 2436, 423720, 238.3, 26.2, 155.7, 7.9},
  };
  for (const auto& c : pyEphem414) {
    const auto [sun, moon] = ComputeSunMoonPositions(Degrees(c.latitude, c.longitude), c.week, c.seconds);
    EXPECT_NEAR(sun.azimuth, c.sunAzimuth, 1.5);
    EXPECT_NEAR(sun.altitude, c.sunAltitude, 1.5);
    EXPECT_NEAR(moon.azimuth, c.moonAzimuth, 1.5);
    EXPECT_NEAR(moon.altitude, c.moonAltitude, 1.5);
  }
}

TEST(SunAndMoon, RoundAzimuthsAndCutAltitudes) {
  const WeekTime midsummer = CalendarToGpsTime({2006, 6, 21, 12});
  const auto [sun, moon] = ComputeSunMoonPositions(Degrees(48, 0), midsummer.week, midsummer.seconds);
  EXPECT_EQ(sun, (SkyPosition{179, 65}));
  EXPECT_EQ(moon, (SkyPosition{255, 34}));
}

}  // namespace
}  // namespace plotvista::test
