#include "mapstore/vector/cell_grid.h"

#include <algorithm>
#include <cassert>

namespace plotvista {
namespace {

std::int64_t Width(const UnitBox& box) { return std::int64_t{box.max.x} - box.min.x; }
std::int64_t Height(const UnitBox& box) { return std::int64_t{box.max.y} - box.min.y; }

}  // namespace

bool CellGrid::CanDivide(const UnitBox& extent, int levels) {
  if (levels < 0 || levels > kMaxLevels) return false;
  const std::int64_t shorterSide = std::min(Width(extent), Height(extent));
  return levels == 0 ? shorterSide >= 0 : shorterSide >> levels > 0;
}

CellGrid::CellGrid(const UnitBox& extent, int levels) : extent_(extent) {
  assert(CanDivide(extent, levels));
  for (int level = 0; level <= levels; ++level) {
    const std::int64_t side = std::int64_t{1} << level;
    // Only an undivided root can lack a width, as in a layer of a single point.
    const Axis x{extent.min.x, std::max<std::int64_t>(Width(extent) >> level, 1)};
    const Axis y{extent.min.y, std::max<std::int64_t>(Height(extent) >> level, 1)};
    grids_.push_back({level == 0 ? kRootCell : grids_.back().End(), side, x, y});
    if (level == 0) continue;
    const auto shifted = [](Axis axis) { return Axis{axis.origin - axis.cellSize / 2, axis.cellSize}; };
    grids_.push_back({grids_.back().End(), side + 1, shifted(x), shifted(y)});
  }
}

UnitBox CellGrid::CellBox(CellNumber cell) const {
  assert(cell >= kRootCell && cell <= CellCount());
  const Grid& grid = *GridOf(cell);
  const auto corner = [&](std::int64_t row, std::int64_t column) {
    const std::int64_t x = grid.x.origin + column * grid.x.cellSize;
    const std::int64_t y = grid.y.origin + row * grid.y.cellSize;
    return UnitPoint{static_cast<std::int32_t>(std::clamp<std::int64_t>(x, extent_.min.x, extent_.max.x)),
                     static_cast<std::int32_t>(std::clamp<std::int64_t>(y, extent_.min.y, extent_.max.y))};
  };
  const std::int64_t row = (cell - grid.firstCell) / grid.side;
  const std::int64_t column = (cell - grid.firstCell) % grid.side;
  return {corner(row, column), corner(row + 1, column + 1)};
}

std::optional<CellNumber> CellGrid::NextCellMeeting(const UnitBox& box, CellNumber from) const {
  for (auto grid = GridOf(from); grid != grids_.end(); ++grid) {
    if (const auto cell = grid->NextCellMeeting(box, std::max(from, grid->firstCell))) return cell;
  }
  return std::nullopt;
}

CellNumber CellGrid::SmallestCellHolding(const UnitBox& box) const {
  for (auto grid = grids_.rbegin(); grid != grids_.rend(); ++grid) {
    const CellNumber cell = grid->CellAt(grid->y.Meeting(box.min.y, box.min.y, grid->side).last,
                                         grid->x.Meeting(box.min.x, box.min.x, grid->side).last);
    if (CellBox(cell).Contains(box)) return cell;
  }
  return kRootCell;
}

std::vector<CellGrid::Grid>::const_iterator CellGrid::GridOf(CellNumber cell) const {
  return std::ranges::upper_bound(grids_, cell, {}, &Grid::End);
}

CellGrid::Range CellGrid::Axis::Meeting(std::int64_t low, std::int64_t high, std::int64_t cellCount) const {
  // A coordinate on a cell border also meets the cell before it.
  const std::int64_t last = std::clamp<std::int64_t>((high - origin) / cellSize, 0, cellCount - 1);
  return {std::clamp<std::int64_t>((low - origin - 1) / cellSize, 0, last), last};
}

std::optional<CellNumber> CellGrid::Grid::NextCellMeeting(const UnitBox& box, CellNumber from) const {
  const Range columns = x.Meeting(box.min.x, box.max.x, side);
  const Range rows = y.Meeting(box.min.y, box.max.y, side);
  const std::int64_t row = (from - firstCell) / side;
  const std::int64_t column = (from - firstCell) % side;
  if (row < rows.first) return CellAt(rows.first, columns.first);
  if (row <= rows.last && column <= columns.last) return CellAt(row, std::max(column, columns.first));
  if (row < rows.last) return CellAt(row + 1, columns.first);
  return std::nullopt;
}

}  // namespace plotvista
