#include "tests/support/maps/test_terrain.h"

#include <cmath>

#include "tests/support/maps/map_members.h"
#include "tools/mkmap/encode/elevation_encoder.h"

namespace plotvista::test {

mkmap::Member TerrainFile(std::string name, GridRect tiles, const TerrainOfSamples& terrain) {
  constexpr auto kTilesPerDegree = static_cast<int>(1 / (kTerrainSampleDegrees * kTileSize));
  constexpr int kColumn = 180 * kTilesPerDegree, kRow = 90 * kTilesPerDegree;
  const auto height = [&](double longitude, double latitude) {
    return static_cast<std::int16_t>(
        std::lround(terrain(longitude / kTerrainSampleDegrees, -latitude / kTerrainSampleDegrees)));
  };
  return {std::move(name),
          *mkmap::EncodeElevationFile({tiles.x0 + kColumn, tiles.y0 + kRow, tiles.x1 + kColumn, tiles.y1 + kRow},
                                      kTerrainSampleDegrees, height)};
}

ReliefLevel MountTerrain(const std::vector<mkmap::Member>& files, ReliefLevelSettings settings) {
  MountContainer(files);
  for (const mkmap::Member& file : files) settings.fileNames.push_back(file.name);
  return ReliefLevel::Open(std::move(settings)).value();
}

}  // namespace plotvista::test
