#include <gtest/gtest.h>

#include <sstream>

#include "base/angles.h"
#include "base/text.h"
#include "engine/orbits/geodesy/coordinates.h"
#include "engine/orbits/geodesy/dop.h"
#include "engine/orbits/geodesy/geoid.h"
#include "tests/support/shell_command.h"

namespace plotvista::engine {
namespace {

TEST(EngineGeodesy, ConvertsAsGeographicLibDoes) {
  std::vector<Llh> places;
  std::string input;
  for (const double latitude : {-90.0, -33.9, 0.0, 45.0, 89.999}) {
    for (const double height : {-400.0, 8848.0, 2.02e7}) {
      places.push_back({ToRadians(latitude), ToRadians(-1.9 * latitude), height});
      input += Format("%f %f %f\n", latitude, -1.9 * latitude, height);
    }
  }
  std::istringstream judged(test::RunCommand({"CartConvert", "-p", "9"}, input).output);
  for (const Llh& place : places) {
    Vector3 ecef;
    ASSERT_TRUE(judged >> ecef.x >> ecef.y >> ecef.z);
    EXPECT_LT(Distance(LlhToEcef(place), ecef), 1e-6);
    EXPECT_LT(Distance(LlhToEcef(EcefToLlh(ecef)), ecef), 1e-4);
  }
  const Llh centre = EcefToLlh({});
  EXPECT_TRUE(std::isfinite(centre.latitude + centre.longitude + centre.height));
}

TEST(EngineGeodesy, GeoidMeetsEgm96AtEveryNode) {
  std::string input;
  for (int latitude = -90; latitude <= 90; latitude += 10) {
    for (int longitude = -180; longitude < 180; longitude += 10) input += Format("%d %d 0 0\n", longitude, latitude);
  }
  std::istringstream judged(
      test::RunCommand({"cct", "+proj=vgridshift", "+grids=egm96_15.gtx", "+multiplier=1"}, input).output);
  int nodes = 0;
  for (double longitude, latitude, height, time; judged >> longitude >> latitude >> height >> time; ++nodes) {
    EXPECT_NEAR(GeoidUndulation(ToRadians(latitude), ToRadians(longitude)), height, 0.51)
        << latitude << " " << longitude;
  }
  EXPECT_EQ(nodes, 19 * 36);

  EXPECT_NEAR(GeoidUndulation(0, -1e-15), 17, 1e-9);
  EXPECT_NEAR(GeoidUndulation(0, ToRadians(-2.5)), 19 * 0.15625 + 17 * 0.84375, 1e-9);
  EXPECT_NEAR(GeoidUndulation(ToRadians(2.5), 0), 23 * 0.15625 + 17 * 0.84375, 1e-9);
}

TEST(EngineGeodesy, DirectionsFollowTheLocalHorizon) {
  LocalFrame frame;
  const Llh here{ToRadians(-40), ToRadians(170), 100};
  frame.SetOrigin(LlhToEcef(here));
  const auto towards = [&](double north, double east, double up) {
    const Vector3 target = LlhToEcef({here.latitude + north, here.longitude + east, here.height + up});
    return computeAzimuthElevation(frame.rotation, frame.origin, target);
  };
  EXPECT_NEAR(towards(0, 0, 2e7).elevation, kHalfPi, 1e-9);
  EXPECT_NEAR(towards(-1e-6, 0, 0).azimuth, kPi, 1e-6);
  EXPECT_NEAR(towards(0, -1e-6, 0).azimuth, 3 * kHalfPi, 1e-6);
  EXPECT_NEAR(towards(0, 1e-6, 0).elevation, 0, 1e-6);

  // A receiver runs towards a satellite in the east while the signal travels.
  EXPECT_NEAR(SagnacTerm({6378137, 2e7, 0}, {6378137, 0, 0}), -465.1 * 2e7 / 299792458, 0.001);
}

TEST(EngineGeodesy, DopOfTheTextbookGeometry) {
  const Matrix3 axes = ComputeRotation(0.7, -2);
  std::vector<Vector3> lines;
  for (int i = 0; i < 3; ++i) lines.push_back(axes * Vector3{std::cos(i * kTwoPi / 3), std::sin(i * kTwoPi / 3), 0});
  const Dop unusable = ComputeDop(lines, axes);
  EXPECT_EQ(unusable.position, 99.99);
  EXPECT_NEAR(unusable.local(1, 1), 3332.6667, 1e-4);

  lines.push_back(axes * Vector3{0, 0, 1});
  const Dop dop = ComputeDop(lines, axes);
  EXPECT_LT(Distance(dop.local.Diagonal(), {2.0 / 3, 2.0 / 3, 4.0 / 3}), 1e-12);
  EXPECT_NEAR(dop.position, std::sqrt(8.0 / 3), 1e-12);
  EXPECT_NEAR(dop.time, std::sqrt(1.0 / 3), 1e-12);
}

}  // namespace
}  // namespace plotvista::engine
