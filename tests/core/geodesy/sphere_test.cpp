#include <gtest/gtest.h>

#include "core/geodesy/degree_tables.h"
#include "core/geodesy/great_circle.h"
#include "core/geodesy/mercator.h"
#include "tests/support/geodesy/judges.h"

namespace plotvista::test {
namespace {

TEST(GreatCircle, AgreesWithGeographicLibFromCentimetresToTheAntipodes) {
  Rows pairs;
  for (const LatLon from : Lattice(Degrees(-80, -179.9), Degrees(75, 179.99), 4)) {
    const double latitude = ToDegrees(from.latitude);
    const double longitude = ToDegrees(from.longitude);
    for (const double step : {1e-7, -1e-5, 0.02, -7.0}) {
      pairs.push_back({latitude, longitude, latitude + step, std::remainder(longitude + 2 * step, 360)});
      pairs.push_back({latitude, longitude, latitude + step, longitude});
    }
    pairs.push_back({latitude, longitude, 1 - latitude, std::remainder(longitude + 178, 360)});
  }
  const Rows judged = AskForNumbers("GeodSolve -i -b -p 6 -e 6371000 0", pairs);
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    const LatLon from = Degrees(pairs[i][0], pairs[i][1]);
    const LatLon to = Degrees(pairs[i][2], pairs[i][3]);
    const RouteLeg leg = ComputeDistanceBearing(from, to);
    const double metres = judged.at(i).at(2);
    EXPECT_NEAR(leg.length, metres, 2e-7 * metres + 0.001);
    EXPECT_NEAR(WrapToPi(leg.initialCourse - ToRadians(judged[i][0])), 0, 1e-5);
    EXPECT_NEAR(WrapToPi(leg.reverseCourse - ToRadians(judged[i][1])), 0, 1e-5);
    for (const float course : {leg.initialCourse, leg.reverseCourse}) EXPECT_TRUE(course >= 0 && course < kTwoPi);
    EXPECT_LT(MetresApart(ProjectPosition(from, metres, ToRadians(judged[i][0])), to), 0.001);
  }
  EXPECT_EQ(ComputeDistanceBearing({0, 1}, {0, 1}), (RouteLeg{0, static_cast<float>(kPi), 0}));
  EXPECT_EQ(ToBearing(-1e-9), 0);
}

TEST(GreatCircle, FastDistanceRoundsToWholeDegreesAndCrossesTheDateLine) {
  constexpr double kDegree = ToRadians(kMeanEarthRadius);
  EXPECT_NEAR(ComputeDistanceFast(Degrees(60.4, 179.999), Degrees(60.4, -179.999)), 0.001 * kDegree, 0.01);
  EXPECT_NEAR(ComputeDistanceFast(Degrees(0.3, 5), Degrees(19.8, 5)), 20 * kDegree, 1);
  EXPECT_NEAR(ComputeDistanceFast(Degrees(12, 0), Degrees(-12, 180)), 180 * kDegree, 2);
}

TEST(DegreeTables, CoverEveryTurn) {
  for (int degrees = -400; degrees <= 400; ++degrees) {
    EXPECT_NEAR(SinCosByDegree(ToRadians(degrees + 0.4)).sine, std::sin(ToRadians(degrees)), 1e-12);
    EXPECT_NEAR(SinCosOfDegree(degrees).cosine, kFixedPointOne * std::cos(ToRadians(degrees)), 1);
  }
  EXPECT_EQ(SinCosOfDegree(30), (SinCos<int>{32768, 56755}));
  EXPECT_EQ(SinCosByDegree(ToRadians(-0.5)), SinCosByDegree(ToRadians(-1)));
}

TEST(Mercator, UnitsAreTwoCentimetresAndStopShortOfThePole) {
  EXPECT_EQ(PositionToMercator({0.5, -1}), (MercatorPoint{-318550000, 166358947}));
  EXPECT_LT(MetresApart(MercatorToPosition(PositionToMercator({0.5, -1})), {0.5, -1}), 0.03);
  EXPECT_EQ(PositionToMercator({1.56, 0}), PositionToMercator({1.553343, 0}));
  EXPECT_NEAR(WrapMercatorX(2001508670), -9.602, 0.001);
}

}  // namespace
}  // namespace plotvista::test
