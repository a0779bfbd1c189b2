#include "jobs/logging/grid_pattern.h"

#include <cmath>

#include "base/angles.h"
#include "core/geodesy/ellipsoid.h"

namespace plotvista {
namespace {

struct Place {
  LatLon position;
  Ecef ecef;
};

/// Moves by so many metres in the tangent plane at `at`.
Place Moved(const Place& from, LatLon at, double north, double east) {
  const double sinLat = std::sin(at.latitude), cosLat = std::cos(at.latitude);
  const double sinLon = std::sin(at.longitude), cosLon = std::cos(at.longitude);
  const Ecef ecef{from.ecef.x - sinLat * cosLon * north - sinLon * east,
                  from.ecef.y - sinLat * sinLon * north + cosLon * east, from.ecef.z + cosLat * north};
  return {EcefToGeodetic(ecef).latLon, ecef};
}

}  // namespace

std::vector<LatLon> PlanGridPoints(const GridLayout& grid, LatLon origin, const Ecef& originEcef) {
  const double along = grid.spacing * std::cos(ToRadians(grid.heading));
  const double across = grid.spacing * std::sin(ToRadians(grid.heading));
  std::vector<LatLon> points;
  Place rowStart{origin, originEcef};
  for (int row = 0; row < grid.rows; ++row) {
    Place place = rowStart;
    for (int column = 0; column < grid.columns; ++column) {
      points.push_back(place.position);
      place = Moved(place, place.position, -across, along);
    }
    rowStart = Moved(rowStart, place.position, along, across);
  }
  return points;
}

std::optional<int> GridWalk::Next(int from, const std::function<bool(int)>& visited) {
  // Two passes at most: after points were picked out of turn, the serpentine can run in a circle.
  for (int steps = 0, point = from; steps < 2 * gridPointCount_ && point >= 0 && point < gridPointCount_; ++steps) {
    point = Step(point);
    if (point >= gridPointCount_) {
      point = row_ = 0;
      column_ = -1;
    }
    if (point >= 0 && !visited(point)) return point;
  }
  for (int point = 0; point < gridPointCount_; ++point) {
    if (!visited(point)) return point;
  }
  return std::nullopt;
}

int GridWalk::Step(int from) {
  const int row = from / columns_, column = from % columns_;
  const int nextRow = row + (row > row_) - (row < row_);
  const int nextColumn = row != row_ ? column : column + (column >= column_ ? 1 : -1);

  if (nextColumn < 0 || nextColumn >= columns_) {
    row_ = row + 1;
    column_ = nextColumn;
    return from + columns_;
  }
  if (nextRow < 0 || nextRow >= rows_) {
    row_ = nextRow;
    column_ = column + 1;
    return from + 1;
  }
  row_ = row;
  column_ = column;
  return nextRow * columns_ + nextColumn;
}

}  // namespace plotvista
