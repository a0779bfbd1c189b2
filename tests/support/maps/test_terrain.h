#pragma once

#include <functional>
#include <vector>

#include "mapstore/elevation/relief_level.h"
#include "tools/mkmap/encode/container_encoder.h"

namespace plotvista::test {

/// Relief for tests lies east and south of 0 N 0 E, where the world-wide grid of tiles has a corner.
inline constexpr double kTerrainSampleDegrees = 1.0 / 1024;

/// Metres, or `kMissingElevation`, at so many samples east and south of 0 N 0 E.
using TerrainOfSamples = std::function<double(double east, double south)>;

/// A tile file with these tiles, counted from 0 N 0 E.
mkmap::Member TerrainFile(std::string name, GridRect tiles, const TerrainOfSamples& terrain);

/// Mounts the files as the base container and opens them as one level.
ReliefLevel MountTerrain(const std::vector<mkmap::Member>& files, ReliefLevelSettings settings = {});

}  // namespace plotvista::test
