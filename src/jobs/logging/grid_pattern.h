#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "core/geodesy/position.h"
#include "jobs/format/job_records.h"

namespace plotvista {

/// The points of a grid that starts at `origin`, row by row. Each step is taken in the tangent plane where it starts,
/// so a grid of 100 by 100 points at 50 m drifts by several metres at high latitudes.
std::vector<LatLon> PlanGridPoints(const GridLayout& grid, LatLon origin, const Ecef& originEcef);

/// The order in which the points of a grid are walked: along a row, back along the next, and on in the direction of the
/// last move when the user has picked a point out of turn. Points are numbered from 0, row by row.
class GridWalk {
 public:
  /// There may be fewer points than the layout has room for.
  GridWalk(const GridLayout& grid, int pointCount)
      : columns_(grid.columns), rows_(grid.rows), gridPointCount_(pointCount) {}

  int GridPointCount() const { return gridPointCount_; }

  /// The next point that is not yet visited; nothing when all are. `from` may lie outside the grid.
  std::optional<int> Next(int from, const std::function<bool(int)>& visited);

 private:
  int Step(int from);

  int columns_;
  int rows_;
  int gridPointCount_;
  /// Where the last move came from.
  int row_ = 0;
  int column_ = -1;
};

}  // namespace plotvista
