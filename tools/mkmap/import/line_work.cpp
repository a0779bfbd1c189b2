#include "tools/mkmap/import/line_work.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

namespace plotvista::mkmap {
namespace {

double DistanceToSegment(UnitPoint point, UnitPoint from, UnitPoint to) {
  const double dx = to.x - from.x, dy = to.y - from.y;
  const double px = point.x - from.x, py = point.y - from.y;
  const double along = from == to ? 0 : std::clamp((px * dx + py * dy) / (dx * dx + dy * dy), 0.0, 1.0);
  return std::hypot(px - along * dx, py - along * dy);
}

}  // namespace

std::vector<Polyline> JoinLines(std::vector<Polyline> lines) {
  const auto keyOf = [](UnitPoint point) { return std::pair(point.x, point.y); };
  std::multimap<std::pair<int, int>, Polyline*> byEnd;
  for (Polyline& line : lines) byEnd.insert({{keyOf(line.front()), &line}, {keyOf(line.back()), &line}});

  // A line that has been used is left empty.
  const auto extend = [&](Polyline& chain) {
    for (auto found = byEnd.end(); (found = byEnd.find(keyOf(chain.back()))) != byEnd.end(); byEnd.erase(found)) {
      Polyline next = std::exchange(*found->second, {});
      if (next.empty()) continue;
      if (next.front() != chain.back()) std::ranges::reverse(next);
      chain.insert(chain.end(), next.begin() + 1, next.end());
    }
  };

  std::vector<Polyline> chains;
  for (Polyline& line : lines) {
    if (line.empty()) continue;
    Polyline& chain = chains.emplace_back(std::exchange(line, {}));
    for (int end = 0; end < 2; ++end) {
      extend(chain);
      std::ranges::reverse(chain);
    }
  }
  return chains;
}

Polyline SimplifyLine(const Polyline& line, double tolerance) {
  Polyline kept{line.front()};
  std::size_t from = 0;
  for (std::vector<std::size_t> ends{line.size() - 1}; !ends.empty();) {
    const std::size_t to = ends.back();
    std::size_t farthest = to;
    double greatest = tolerance;
    for (std::size_t i = from + 1; i < to; ++i) {
      const double distance = DistanceToSegment(line[i], line[from], line[to]);
      if (distance > greatest) std::tie(greatest, farthest) = std::pair(distance, i);
    }
    if (farthest != to) {
      ends.push_back(farthest);
    } else {
      kept.push_back(line[from = to]);
      ends.pop_back();
    }
  }
  return kept;
}

std::vector<Polyline> CutLine(const Polyline& line, std::size_t mostVertices) {
  std::vector<Polyline> pieces;
  for (std::size_t first = 0; first + 1 < line.size(); first += mostVertices - 1) {
    pieces.emplace_back(line.begin() + first, line.begin() + std::min(first + mostVertices, line.size()));
  }
  return pieces;
}

}  // namespace plotvista::mkmap
