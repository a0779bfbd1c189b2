#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <optional>

#include "mapstore/elevation/relief_level.h"
#include "mapstore/elevation/tile_codec.h"
#include "mapstore/memory/mem_budget.h"

namespace plotvista {

/// The four samples around a position: north-west, north-east, south-west, south-east.
using CellSamples = std::array<std::int16_t, 4>;

/// The bilinear height in 1/4096 sample unit at a position within the cell, given in tile units. Nothing when a corner
/// is missing.
std::optional<std::int64_t> InterpolateCell(const CellSamples& corners, TilePoint withinCell);

/// The samples of one level, through a cache of the decoded tiles that were used last. Main thread only.
class ElevationTileStore {
 public:
  explicit ElevationTileStore(ReliefLevel level) : level_(std::move(level)) {}

  const ReliefLevel& Level() const { return level_; }

  /// The tile's samples, valid until the next call; null when it has no data. A missing tile is remembered as such.
  const std::int16_t* FetchElevationTile(std::int64_t column, std::int64_t row);

  /// Sample units, or `kMissingElevation`.
  std::int16_t SampleAt(std::int64_t x, std::int64_t y);

  /// Whole metres at a longitude and negated latitude in degrees. Nothing next to a missing sample.
  std::optional<int> ElevationAt(double worldX, double worldY);

 private:
  struct CachedTile {
    std::int64_t column = 0;
    std::int64_t row = 0;
    BudgetArray<std::int16_t> samples;
  };

  BudgetArray<std::int16_t> Decode(std::int64_t column, std::int64_t row) const;

  ReliefLevel level_;
  std::list<CachedTile> tiles_;  ///< The one used last comes first.
};

}  // namespace plotvista
