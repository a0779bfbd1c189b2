#include "mapstore/elevation/elevation_tile_store.h"

#include <gtest/gtest.h>

#include <cmath>

#include "mapstore/map_store.h"
#include "tests/support/device/test_device.h"
#include "tests/support/maps/map_members.h"
#include "tests/support/maps/test_terrain.h"

namespace plotvista {
namespace {

double Slope(double east, double south) { return 9000 + 7 * east - 11 * south; }

class ElevationTileStoreTest : public testing::Test {
 protected:
  static std::optional<int> HeightAt(ElevationTileStore& store, double east, double south) {
    return store.ElevationAt(east * test::kTerrainSampleDegrees, south * test::kTerrainSampleDegrees);
  }

 private:
  test::TestDevice device_;
  MapStore store_;
};

TEST_F(ElevationTileStoreTest, InterpolatesAcrossTileAndFileSeams) {
  ElevationTileStore store(test::MountTerrain(
      {test::TerrainFile("e.elv", {1, 0, 1, 1}, Slope), test::TerrainFile("w.elv", {0, 0, 0, 1}, Slope)}));
  for (const double east : {0.0, 64.25, 127.5, 128.0, 254.9}) {
    for (const double south : {0.1, 127.75, 200.0}) {
      EXPECT_NEAR(HeightAt(store, east, south).value_or(0), Slope(east, south), 0.51) << east << ' ' << south;
    }
  }
  for (const double east : {-0.5, 255.5, 1e30, std::nan("")}) EXPECT_FALSE(HeightAt(store, east, 5)) << east;
}

TEST_F(ElevationTileStoreTest, VoidsAndDamagedTilesHaveNoHeight) {
  const auto withVoid = [](double east, double south) { return east == 5 && south == 5 ? kMissingElevation : 20.0; };
  mkmap::Member file = test::TerrainFile("a.elv", {0, 0, 1, 0}, withVoid);
  file.content.resize(file.content.size() - 100);
  ElevationTileStore store(test::MountTerrain({file}));
  EXPECT_EQ(HeightAt(store, 6.5, 5), 20);
  EXPECT_FALSE(HeightAt(store, 4.5, 4.5));
  EXPECT_FALSE(HeightAt(store, 200, 5));
}

TEST_F(ElevationTileStoreTest, AnUnusableHeaderFailsTheLevel) {
  const struct {
    const char* what;
    std::size_t offset;
    std::uint8_t value;
  } cases[] = {{"format", 0, 3}, {"tile width", 12, 64}, {"sample size", 43, 0xBF}, {"multiplier", 56, 0}};
  for (const auto& [what, offset, value] : cases) {
    mkmap::Member file = test::TerrainFile("a.elv", {0, 0, 0, 0}, Slope);
    file.content[offset] = value;
    test::MountContainer({file});
    EXPECT_FALSE(ReliefLevel::Open({.fileNames = {"a.elv"}})) << what;
  }
}

}  // namespace
}  // namespace plotvista
