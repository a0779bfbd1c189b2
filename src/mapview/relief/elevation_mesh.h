#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "mapstore/elevation/elevation_tile_store.h"

namespace plotvista {

/// Every n-th sample of the terrain around the view, with n chosen so that the mesh keeps within the level's memory
/// allowance at any zoom. It is a ring in both directions, so that panning reads only the strips that come into view.
class ElevationMesh {
 public:
  explicit ElevationMesh(ElevationTileStore& store);

  /// Lays the mesh out afresh around a rectangle of samples, at the finest step that fits.
  void LayOut(const GridRect& view);

  /// Makes the mesh cover the rectangle: by scrolling, unless the rectangle has outgrown it.
  void Cover(const GridRect& view);

  /// In 1/4096 sample unit. Nothing outside the mesh, or next to a missing node.
  std::optional<std::int64_t> HeightAt(TilePoint point) const;

 private:
  std::int64_t Columns() const { return window_.x1 - window_.x0 + 1; }
  std::int64_t Rows() const { return window_.y1 - window_.y0 + 1; }
  std::size_t IndexOf(std::int64_t column, std::int64_t row) const;

  void Fill(const GridRect& nodes);
  void FillFromOneTile(const GridRect& nodes);

  ElevationTileStore& store_;
  std::int64_t capacity_;
  std::int64_t step_ = 1;  ///< Node (i, j) is sample (i, j) times the step.
  GridRect window_;        ///< The nodes held.
  std::vector<std::int16_t> heights_;
};

}  // namespace plotvista
