#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "mapstore/vector/map_db_format.h"

namespace plotvista {

/// The cells of a map database's quadtree. Below the root each level has a main grid and a grid shifted by half a cell,
/// so that a small feature on a line of the main grid still fits a small cell. The numbers run through these grids in
/// turn, row by row.
class CellGrid {
 public:
  static constexpr CellNumber kRootCell = 1;
  /// One more would overflow the cell numbers.
  static constexpr int kMaxLevels = 15;

  /// Whether the smallest cells would still have a width and a height.
  static bool CanDivide(const UnitBox& extent, int levels);

  /// Requires `CanDivide`.
  CellGrid(const UnitBox& extent, int levels);

  CellNumber CellCount() const { return grids_.back().End() - 1; }

  /// Clipped to the extent. `cell` is 1 to `CellCount()`.
  UnitBox CellBox(CellNumber cell) const;

  /// The lowest cell number from `from` on whose box meets `box`. Takes no longer for the cells it passes over.
  std::optional<CellNumber> NextCellMeeting(const UnitBox& box, CellNumber from) const;

  /// The deepest cell that holds all of `box`, or else the root.
  CellNumber SmallestCellHolding(const UnitBox& box) const;

 private:
  /// Columns or rows, counted from 0.
  struct Range {
    std::int64_t first;
    std::int64_t last;
  };

  struct Axis {
    std::int64_t origin;
    std::int64_t cellSize;

    /// Never empty: what lies beyond the grid counts as meeting its outermost cells.
    Range Meeting(std::int64_t low, std::int64_t high, std::int64_t cellCount) const;
  };

  struct Grid {
    CellNumber firstCell;
    std::int64_t side;  ///< Cells in a row, and rows.
    Axis x;
    Axis y;

    CellNumber CellAt(std::int64_t row, std::int64_t column) const {
      return static_cast<CellNumber>(firstCell + row * side + column);
    }
    CellNumber End() const { return CellAt(side, 0); }
    std::optional<CellNumber> NextCellMeeting(const UnitBox& box, CellNumber from) const;
  };

  std::vector<Grid>::const_iterator GridOf(CellNumber cell) const;

  UnitBox extent_;
  std::vector<Grid> grids_;
};

}  // namespace plotvista
