#include "core/navigate/route_view.h"

#include <gtest/gtest.h>

#include "base/angles.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

TEST(RouteView, CentresAcrossTheDateLineAndStaysWithinTheLevels) {
  const TestCore core;
  AddTestRoute(2, {AddTestWaypoint("A", Degrees(0, 179.5)), AddTestWaypoint("B", Degrees(1, -179)),
                   AddTestWaypoint("C", Degrees(0.5, 179))});
  constexpr int kCoarsest = 17;
  double scale = 0;
  const auto fitWhenNearestIs = [&](int level) {
    return FitPointsInView(
               2, [&](double asked) { return scale = asked, level; }, kCoarsest)
        .value();
  };

  const RouteView view = fitWhenNearestIs(9);
  EXPECT_EQ(view.zoomLevel, 10);
  EXPECT_NEAR(scale, 2 * 111195 / 4.0, 1);
  EXPECT_NEAR(ToDegrees(view.centre.latitude), 0.5, 1e-9);
  EXPECT_NEAR(std::abs(view.centre.longitude), kPi, 1e-9);
  EXPECT_EQ(fitWhenNearestIs(kCoarsest).zoomLevel, kCoarsest);
  EXPECT_EQ(fitWhenNearestIs(-1).zoomLevel, kCoarsest);
  EXPECT_FALSE(FitPointsInView(
      3, [](double) { return 1; }, kCoarsest));
}

}  // namespace
}  // namespace plotvista::test
