#include "mapview/relief/contour_tracer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "base/angles.h"
#include "mapstore/map_store.h"
#include "tests/support/device/test_device.h"
#include "tests/support/maps/test_terrain.h"

namespace plotvista {
namespace {

constexpr int kWidth = 240, kHeight = 300;
constexpr double kApex = 192, kSummit = 9000, kMetresPerSample = 30;

double Cone(double east, double south) { return kSummit - kMetresPerSample * std::hypot(east - kApex, south - kApex); }

class ContourTracerTest : public testing::Test {
 protected:
  TilePoint At(double east, double south) const {
    return store_.Level().WorldToTileUnits(east * test::kTerrainSampleDegrees, south * test::kTerrainSampleDegrees);
  }

  TileTransform ViewOf(double east, double south, double pixelsPerSample, double turn) const {
    const double unit = kTileUnitsPerSample / pixelsPerSample, c = unit * std::cos(turn), s = unit * std::sin(turn);
    const TilePoint across{std::llround(kWidth * c), std::llround(kWidth * s)};
    const TilePoint down{std::llround(-kHeight * s), std::llround(kHeight * c)};
    const TilePoint half{(across.x + down.x) / 2, (across.y + down.y) / 2};
    return {{At(east, south) - half, across, down}, kWidth, kHeight};
  }

  /// Checks that every segment lies on its circle, and gives the number of contours seen.
  std::size_t ExpectCircles(const TileTransform& view, double pixelsPerSample, double interval) {
    const double base = tracer_.SetInterval(interval);
    tracer_.PrepareView(view);
    const ScreenOffset apex = view.Apply(At(kApex, kApex));
    std::set<int> levels;
    double worst = 0;
    tracer_.Trace([&](const ContourSegment& segment) {
      const double radius = (kSummit - base - segment.level * interval) / kMetresPerSample * pixelsPerSample;
      for (const ScreenOffset end : {segment.from, segment.to}) {
        if (radius > 20) worst = std::max(worst, std::abs(std::hypot(end.x - apex.x, end.y - apex.y) - radius));
      }
      levels.insert(segment.level);
      return true;
    });
    EXPECT_LT(worst, 2);
    return levels.size();
  }

  test::TestDevice device_;
  MapStore maps_;
  ElevationTileStore store_{
      test::MountTerrain({test::TerrainFile("cone.elv", {0, 0, 2, 2}, Cone)}, {.meshKilobytes = 128})};
  ContourTracer tracer_{store_};
};

TEST_F(ContourTracerTest, AConeGivesCirclesAtAnyZoomAndTurn) {
  for (const double pixelsPerSample : {0.5, 2.0, 16.0}) {
    for (const double turn : {0.0, ToRadians(37), ToRadians(200)}) {
      SCOPED_TRACE(testing::Message() << pixelsPerSample << " pixels for each sample, turned by " << turn);
      EXPECT_GE(
          ExpectCircles(ViewOf(kApex + 3, kApex - 5, pixelsPerSample, turn), pixelsPerSample, 400 / pixelsPerSample),
          8U);
    }
  }
}

TEST_F(ContourTracerTest, PanningInFromOutsideTheDataShowsTheTrueTerrain) {
  EXPECT_EQ(ExpectCircles(ViewOf(-200, 600, 4, 0.3), 4, 200), 0U);
  for (int step = 1; step <= 40; ++step) {
    const std::size_t contours = ExpectCircles(ViewOf(-200 + 11.3 * step, 600 - 12.1 * step, 4, 0.3), 4, 200);
    EXPECT_TRUE(step < 22 || contours >= 5) << step;
  }
}

TEST_F(ContourTracerTest, EveryPixelHasAnElevation) {
  tracer_.PrepareView(ViewOf(100, 100, 4, 0));
  for (double east = 70; east < 130; east += 0.25) {
    for (const double south : {62.5, 100.0, 111.1}) {
      EXPECT_NEAR(tracer_.ElevationAtPoint(At(east, south)).value_or(0), Cone(east, south), 1.5);
    }
  }
  EXPECT_FALSE(tracer_.ElevationAtPoint(At(-50, 100)));
}

TEST_F(ContourTracerTest, TheSinkCanEndTheTrace) {
  tracer_.PrepareView(ViewOf(kApex, kApex, 2, 0));
  int segments = 0;
  tracer_.Trace([&](const ContourSegment&) { return ++segments < 3; });
  EXPECT_EQ(segments, 3);
}

}  // namespace
}  // namespace plotvista
