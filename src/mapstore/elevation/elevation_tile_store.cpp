#include "mapstore/elevation/elevation_tile_store.h"

#include <algorithm>

namespace plotvista {
namespace {

/// A position near a corner of four tiles needs them all.
constexpr int kFewestCachedTiles = 4;
/// Of the fraction that is dropped from a height, this many bits go after the step southwards and the rest at the end.
constexpr int kBitsDroppedFirst = 7;

}  // namespace

std::optional<std::int64_t> InterpolateCell(const CellSamples& corners, TilePoint withinCell) {
  if (std::ranges::count(corners, kMissingElevation) > 0) return std::nullopt;
  const auto [northWest, northEast, southWest, southEast] = corners;
  const auto [fx, fy] = withinCell;
  const std::int64_t west = (southWest * fy + northWest * (kTileUnitsPerSample - fy)) >> kBitsDroppedFirst;
  const std::int64_t east = (southEast * fy + northEast * (kTileUnitsPerSample - fy)) >> kBitsDroppedFirst;
  return (east * fx + west * (kTileUnitsPerSample - fx)) >> (kTileUnitBits - kBitsDroppedFirst);
}

const std::int16_t* ElevationTileStore::FetchElevationTile(std::int64_t column, std::int64_t row) {
  const auto cached =
      std::ranges::find_if(tiles_, [&](const CachedTile& tile) { return tile.column == column && tile.row == row; });
  if (cached != tiles_.end()) {
    tiles_.splice(tiles_.begin(), tiles_, cached);
  } else {
    if (std::ssize(tiles_) >= std::max(level_.Settings().cachedTiles, kFewestCachedTiles)) tiles_.pop_back();
    tiles_.push_front({column, row, Decode(column, row)});
  }
  return tiles_.front().samples.data();
}

BudgetArray<std::int16_t> ElevationTileStore::Decode(std::int64_t column, std::int64_t row) const {
  const std::optional<Bytes> stream = level_.ReadTileStream(column, row);
  if (!stream) return {};
  BudgetArray<std::int16_t> samples = MemBudgetAlloc<std::int16_t>(kTileSampleCount);
  if (!samples || !DecodeTileStream(*stream, std::span(samples).first<kTileSampleCount>())) return {};
  return samples;
}

std::int16_t ElevationTileStore::SampleAt(std::int64_t x, std::int64_t y) {
  if (x < 0 || y < 0) return kMissingElevation;
  const std::int16_t* const tile = FetchElevationTile(x / kTileSize, y / kTileSize);
  return tile ? tile[y % kTileSize * kTileSize + x % kTileSize] : kMissingElevation;
}

std::optional<int> ElevationTileStore::ElevationAt(double worldX, double worldY) {
  const TilePoint point = level_.WorldToTileUnits(worldX, worldY);
  const std::int64_t x = point.x >> kTileUnitBits, y = point.y >> kTileUnitBits;
  const std::optional<std::int64_t> height =
      InterpolateCell({SampleAt(x, y), SampleAt(x + 1, y), SampleAt(x, y + 1), SampleAt(x + 1, y + 1)},
                      point - TilePoint{x, y} * kTileUnitsPerSample);
  if (!height) return std::nullopt;
  return static_cast<int>((*height * level_.VerticalMultiplier() + kTileUnitsPerSample / 2) >> kTileUnitBits);
}

}  // namespace plotvista
