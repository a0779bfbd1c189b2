#pragma once

#include <cstddef>
#include <vector>

#include "mapstore/vector/map_coordinates.h"

namespace plotvista::mkmap {

/// At least two points, in file units.
using Polyline = std::vector<UnitPoint>;

/// Chains lines that share an end, turning them round where needed. Where more than two meet, any two are chained.
std::vector<Polyline> JoinLines(std::vector<Polyline> lines);

/// Drops the vertices that lie within `tolerance` units of what remains (Douglas and Peucker, 1973).
Polyline SimplifyLine(const Polyline& line, double tolerance);

/// Pieces of at most `mostVertices`, each beginning where the last ended.
std::vector<Polyline> CutLine(const Polyline& line, std::size_t mostVertices);

}  // namespace plotvista::mkmap
