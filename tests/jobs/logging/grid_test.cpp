#include <gmock/gmock.h>

#include <bit>
#include <sstream>

#include "base/angles.h"
#include "base/text.h"
#include "core/geodesy/ellipsoid.h"
#include "core/navigate/navigation.h"
#include "core/store/waypoint_store.h"
#include "tests/jobs/logging/job_fixture.h"
#include "tests/support/shell_command.h"

namespace plotvista::test {
namespace {

using GridTest = JobFixture;

TEST(GridPattern, TheFarCornerLiesWhereGeodSolvePutsIt) {
  const LatLon origin = Degrees(49.2, 9.9);
  const LatLon corner = PlanGridPoints({.heading = 30}, origin, GeodeticToEcef({origin, 0})).at(99);
  const std::string line = Format("49.2 9.9 %.10f %.10f", ToDegrees(corner.latitude), ToDegrees(corner.longitude));
  double azimuth = 0, backAzimuth = 0, distance = 0;
  std::istringstream(RunCommand({"GeodSolve", "-i"}, line).output) >> azimuth >> backAzimuth >> distance;
  EXPECT_NEAR(azimuth, 75, 0.01);
  EXPECT_NEAR(distance, 450 * std::sqrt(2), 0.06);
}

TEST(GridPattern, TheWalkReachesEveryPointFromAnyState) {
  for (const GridLayout grid : {GridLayout{2, 2}, {1, 3}, {3, 1}, {3, 3}}) {
    const int count = grid.columns * grid.rows;
    for (unsigned start = 0; start < 1U << count; ++start) {
      for (int first = -1; first <= count; ++first) {
        GridWalk walk(grid, count);
        unsigned visited = start;
        for (std::optional<int> point = first; (point = walk.Next(*point, [&](int p) { return visited >> p & 1; }));) {
          ASSERT_FALSE(visited >> *point & 1);
          visited |= 1U << *point;
        }
        ASSERT_EQ(std::popcount(visited), count);
      }
    }
  }
}

TEST_F(GridTest, IsWalkedInASerpentine) {
  Job().container.types[kSoilGrid].grid = {.columns = 4, .rows = 3, .spacing = 20};
  LogLight(0, 0);
  GridNavigator& grid = Job().grid;
  ASSERT_TRUE(grid.CreateGrid(kSoilGrid));
  Logger().EndFeature();

  std::vector<int> order;
  while (grid.HasUnvisitedPoints()) {
    grid.GoToNextGridPoint();
    const FeatureIndexEntry& target = *Job().container.features.Find(grid.GridTargetFeature());
    order.push_back(Job().container.features.FindFeatureEntry(target) - 1);
    ASSERT_EQ(ToJobVertex(GetWaypoint(*GetTargetWaypoint())->position), target.geometry->Box().min);
    ASSERT_TRUE(Logger().ResumeFeature(target.id));
    Logger().EndFeature();
  }
  EXPECT_THAT(order, testing::ElementsAre(1, 2, 3, 7, 6, 5, 4, 8, 9, 10, 11));
  grid.GoToNextGridPoint();
  EXPECT_FALSE(GetTargetWaypoint());
  EXPECT_EQ(InTheOffice().size(), 13U);
}

TEST_F(GridTest, ItsPointsAreNeverRepeated) {
  ASSERT_TRUE(Job().grid.CreateGrid(kSoilGrid));
  Begin(kLight);
  EXPECT_TRUE(Logger().CanRepeatLastFeature());
  Logger().DeleteCurrentFeature();
  EXPECT_FALSE(Logger().CanRepeatLastFeature()) << "the copy would never get a position";
}

TEST_F(GridTest, OneThatWouldNotFitIsRefused) {
  EXPECT_FALSE(Job().grid.CanCreateGrid(kLight));
  Job().container.jobMemoryCount = 4'980'000 - 96 * 48;
  EXPECT_FALSE(Job().grid.CanCreateGrid(kSoilGrid));
  --Job().container.jobMemoryCount;
  EXPECT_TRUE(Job().grid.CanCreateGrid(kSoilGrid));
}

}  // namespace
}  // namespace plotvista::test
