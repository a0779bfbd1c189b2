#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mapstore/elevation/elevation_tile_file.h"

namespace plotvista {

/// The profile that lists the levels of a detail map.
inline constexpr std::string_view kReliefConfigMember = "topo3d.ini";

/// Positions in a level's grid are tile units, and heights are fixed-point numbers, with this many steps to a sample or
/// a metre.
inline constexpr int kTileUnitBits = 12;
inline constexpr std::int64_t kTileUnitsPerSample = 1 << kTileUnitBits;

struct TilePoint {
  std::int64_t x = 0;
  std::int64_t y = 0;

  TilePoint operator+(TilePoint other) const { return {x + other.x, y + other.y}; }
  TilePoint operator-(TilePoint other) const { return {x - other.x, y - other.y}; }
  TilePoint operator*(std::int64_t factor) const { return {x * factor, y * factor}; }
  bool operator==(const TilePoint&) const = default;
};

/// How the contours look at one zoom level.
struct ContourParameters {
  int intervalMetres = 0;
  int intervalFeet = 0;
  int labelFrequency = 0;  ///< A label is offered for every so many segments of a contour; 0 for none.
};

/// One "BLX" section of a map's configuration.
struct ReliefLevelSettings {
  std::vector<std::string> fileNames;
  int lowestZoom = 0;
  std::vector<ContourParameters> zoomRows;  ///< From `lowestZoom` upward.
  int cachedTiles = 1;
  int meshKilobytes = 32;
  int nodeSpacing = 10;  ///< Pixels between the nodes on which contours are traced.
  bool labelEveryContour = false;
  bool sampleCellCentres = false;
  bool intervalFollowsZoom = true;
};

/// The tile files of one resolution, joined into one grid that begins one tile before the first of them.
class ReliefLevel {
 public:
  /// Nothing unless there are files and all can be used.
  static std::optional<ReliefLevel> Open(ReliefLevelSettings settings);

  const ReliefLevelSettings& Settings() const { return settings_; }
  /// Null at a zoom level that this level does not cover.
  const ContourParameters* ParametersFor(int zoomLevel) const;

  /// Metres for each sample unit.
  int VerticalMultiplier() const { return files_.front().Header().verticalMultiplier; }
  /// Sample units.
  int LowestSample() const { return lowest_; }

  /// Takes longitude and negated latitude in degrees. A point that is no number comes out far from all data.
  TilePoint WorldToTileUnits(double x, double y) const;
  double TileUnitDegreesX() const { return files_.front().Header().sampleSizeX / kTileUnitsPerSample; }
  double TileUnitDegreesY() const { return files_.front().Header().sampleSizeY / kTileUnitsPerSample; }

  /// Whether a file reaches into this rectangle of samples.
  bool ReliefLevelMeetsView(const GridRect& samples) const;

  /// Nothing outside the files, and for a missing or damaged tile.
  std::optional<Bytes> ReadTileStream(std::int64_t column, std::int64_t row) const;

 private:
  ReliefLevel(ReliefLevelSettings settings, std::vector<ElevationTileFile> files);

  ReliefLevelSettings settings_;
  std::vector<ElevationTileFile> files_;
  std::int64_t originColumn_;  ///< In the world-wide grid of tiles.
  std::int64_t originRow_;
  double originX_;
  double originY_;
  int lowest_;
};

}  // namespace plotvista
