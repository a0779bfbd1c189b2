#include <gtest/gtest.h>

#include "base/angles.h"
#include "base/gps_calendar.h"
#include "engine/common/numeric/constants.h"
#include "engine/orbits/atmosphere/klobuchar.h"
#include "engine/orbits/atmosphere/troposphere.h"

namespace plotvista::engine {
namespace {

DryWet MappingAt(double elevationDegrees, const TropoCutoffs& cutoffs = TropoMappingAtCutoff()) {
  const Vector3 receiver{6.4e6, 0, 0};
  const double elevation = ToRadians(elevationDegrees);
  return ChaoMappedTropo(receiver + 2e7 * Vector3{std::sin(elevation), std::cos(elevation), 0}, receiver, 2e7, cutoffs);
}

TEST(Troposphere, ZenithDelaysFallToNothingWithHeight) {
  const DryWet atSea = StandardZenithDelays({0, 0, 17});
  EXPECT_NEAR(atSea.dry, 2.3080, 1e-4);
  EXPECT_NEAR(atSea.wet, 0.2044, 1e-4);
  EXPECT_NEAR(HopfieldDryDelay(21500, 1013, 293), atSea.dry / 32, 1e-12);
  EXPECT_EQ(HopfieldDryDelay(50000, 1013, 293), 0);
  EXPECT_EQ(HopfieldWetDelay(13000, 293, 20), 0);
}

TEST(Troposphere, MappingContinuesAlongItsTangentBelowTheCutoff) {
  EXPECT_NEAR(MappingAt(90).dry, 1, 1e-6);
  EXPECT_NEAR(MappingAt(5).dry, 10.205, 0.001);
  EXPECT_NEAR(MappingAt(5).wet, 11.049, 0.001);

  const auto slopeBetween = [](double low, double high, const TropoCutoffs& cutoffs) {
    return (MappingAt(high, cutoffs).dry - MappingAt(low, cutoffs).dry) /
           (std::sin(ToRadians(high)) - std::sin(ToRadians(low)));
  };
  for (const double cutoff : {5.0, 12.0}) {
    const TropoCutoffs cutoffs = TropoMappingAtCutoff(cutoff);
    EXPECT_NEAR(slopeBetween(-1, cutoff, cutoffs), slopeBetween(cutoff, cutoff + 1e-5, cutoffs), 0.001);
    EXPECT_EQ(MappingAt(8, cutoffs).wet, MappingAt(8).wet);
  }
}

TEST(Klobuchar, FollowsThePublishedModelThroughTheDay) {
  constexpr double kAmplitude = 2e-8;
  constexpr double kPeriod = 90000;
  KlobucharParams parameters;
  const auto delayAt = [&](double time) { return KlobucharDelay(parameters, time, 0.8, kHalfPi, kHalfPi, 0); };
  EXPECT_EQ(delayAt(0), 0);

  parameters.Update({{kAmplitude}, {kPeriod}});
  parameters.Update({{kAmplitude}, {kPeriod}});
  EXPECT_EQ(parameters.changeCount, 1);
  for (int localTime = 0; localTime < kSecondsPerDay; localTime += 600) {
    const double x = kTwoPi * (localTime - 50400) / kPeriod;
    const double published = 5e-9 + (std::abs(x) < 1.57 ? kAmplitude * (1 - x * x / 2 + x * x * x * x / 24) : 0);
    EXPECT_NEAR(delayAt(3 * kSecondsPerDay + localTime - 6 * 3600) / kSpeedOfLight, published, 0.07 * kAmplitude);
  }
  EXPECT_DOUBLE_EQ(delayAt(8 * 3600), (kAmplitude + 5e-9) * kSpeedOfLight);
  EXPECT_EQ(delayAt(-5 * 3600), delayAt(-2 * 3600));
}

// The worked example in Klobuchar, "Ionospheric time-delay algorithm for single-frequency GPS users" (1987): 23.3 m
// along the line of sight, at an obliquity factor of 2.176.
TEST(Klobuchar, MeetsTheWorkedExample) {
  KlobucharParams parameters;
  parameters.Update({{3.82e-8, 1.49e-8, -1.79e-7, 0}, {1.43e5, 0, -3.28e5, 1.13e5}});
  const double vertical =
      KlobucharDelay(parameters, 593100, ToRadians(40), ToRadians(-100), ToRadians(20), ToRadians(210));
  EXPECT_NEAR(vertical * 2.176, 23.3, 0.6);
}

}  // namespace
}  // namespace plotvista::engine
