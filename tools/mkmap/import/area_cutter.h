#pragma once

#include <cstddef>
#include <vector>

#include "tools/mkmap/encode/record_encoder.h"

namespace plotvista::mkmap {

/// Its last vertex leads back to the first.
using Ring = std::vector<Vertex>;
/// What lies inside an odd number of the rings. They may run either way round, touch and cross.
using Area = std::vector<Ring>;

/// Halves the area along upright and level lines until no piece has more than `mostPoints`, counting two more for each
/// ring. The pieces cover what the area did, and the edges made by a cut are not visible. Rings of fewer than three
/// vertices are dropped, so there may be no piece.
std::vector<Area> CutArea(Area area, std::size_t mostPoints);

}  // namespace plotvista::mkmap
