#pragma once

#include <deque>
#include <istream>
#include <optional>

#include "base/result.h"

namespace plotvista::mkmap {

/// Heights in metres, on a square lattice in degrees of WGS 84.
struct HeightGrid {
  int columns = 0;
  int rows = 0;
  double west = 0;  ///< Of the south-west node.
  double south = 0;
  double step = 0;
  std::deque<float> heights;  ///< Rows from north to south, NAN where there is none. A deque grows without a copy.

  double East() const { return west + (columns - 1) * step; }
  double North() const { return south + (rows - 1) * step; }

  /// Bilinear. Nothing outside the grid, or where a node that counts has no height.
  std::optional<double> HeightAt(double longitude, double latitude) const;
};

/// Reads an ESRI ASCII grid.
Result<HeightGrid> ReadHeightGrid(std::istream& file);

}  // namespace plotvista::mkmap
