#include "tools/mkmap/import/area_cutter.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace plotvista::mkmap {
namespace {

constexpr std::size_t kLeastRingVertices = 3;
/// A ring is closed by repeating a vertex, and set off from the next by a mark, when it is drawn.
constexpr std::size_t kPointsPerRing = 2;

using Axis = std::int32_t UnitPoint::*;

/// One side of the line on which the coordinate `across` equals `at`. The line itself belongs to the upper side.
struct HalfPlane {
  Axis across;
  Axis along;
  std::int32_t at;
  bool upper;

  bool Contains(UnitPoint point) const { return (point.*across >= at) == upper; }

  /// The same for both sides, so that their pieces fit together.
  UnitPoint Crossing(UnitPoint from, UnitPoint to) const {
    const double share = static_cast<double>(at - from.*across) / (to.*across - from.*across);
    UnitPoint point;
    point.*across = at;
    point.*along = from.*along + static_cast<std::int32_t>(std::lround(share * (to.*along - from.*along)));
    return point;
  }
};

/// A stretch of a ring from where it enters the half-plane to where it leaves. Its last vertex is not visible.
using Chain = std::vector<Vertex>;

void AppendChains(const Ring& ring, std::size_t outsideVertex, const HalfPlane& side, std::vector<Chain>& chains) {
  for (std::size_t step = 0; step < ring.size(); ++step) {
    const Vertex& from = ring[(outsideVertex + step) % ring.size()];
    const UnitPoint to = ring[(outsideVertex + step + 1) % ring.size()].point;
    if (side.Contains(from.point)) {
      chains.back().push_back(from);
      if (!side.Contains(to)) chains.back().push_back({side.Crossing(from.point, to), false});
    } else if (side.Contains(to)) {
      chains.push_back({{side.Crossing(from.point, to), from.edgeVisible}});
    }
  }
}

void TurnRound(Chain& chain) {
  std::ranges::reverse(chain);
  for (std::size_t i = 0; i < chain.size(); ++i)
    chain[i].edgeVisible = i + 1 < chain.size() && chain[i + 1].edgeVisible;
}

/// Along the cut, outside and inside alternate at every end of a chain; so the first end is joined to the second, the
/// third to the fourth, and so on. End 2n is the front of chain n, and end 2n + 1 its back.
void AppendJoinedChains(std::vector<Chain> chains, Axis along, Area& area) {
  std::vector<std::size_t> ends(2 * chains.size()), partner(ends.size());
  std::iota(ends.begin(), ends.end(), 0);
  std::ranges::stable_sort(ends, {}, [&](std::size_t end) {
    return (end % 2 == 0 ? chains[end / 2].front() : chains[end / 2].back()).point.*along;
  });
  for (std::size_t i = 0; i < ends.size(); ++i) partner[ends[i]] = ends[i ^ 1];

  for (std::size_t start = 0; start < ends.size(); start += 2) {
    Ring ring;
    for (std::size_t end = start; !chains[end / 2].empty(); end = partner[end ^ 1]) {
      Chain chain = std::exchange(chains[end / 2], {});
      if (end % 2 != 0) TurnRound(chain);
      ring.insert(ring.end(), chain.begin(), chain.end());
    }
    area.push_back(std::move(ring));
  }
}

Area Clip(const Area& area, const HalfPlane& side) {
  Area clipped;
  std::vector<Chain> chains;
  for (const Ring& ring : area) {
    const auto outside = std::ranges::find_if(ring, [&](const Vertex& v) { return !side.Contains(v.point); });
    if (outside == ring.end()) {
      clipped.push_back(ring);
    } else {
      AppendChains(ring, outside - ring.begin(), side, chains);
    }
  }
  AppendJoinedChains(std::move(chains), side.along, clipped);
  return clipped;
}

/// Of a run of equal vertices the last stays, since it has the flag of the edge that goes on.
void DropRepeats(Ring& ring) {
  Ring kept;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    if (ring[i].point != ring[(i + 1) % ring.size()].point) kept.push_back(ring[i]);
  }
  ring = std::move(kept);
}

void AppendPieces(Area area, std::size_t mostPoints, std::vector<Area>& pieces) {
  std::ranges::for_each(area, DropRepeats);
  std::erase_if(area, [](const Ring& ring) { return ring.size() < kLeastRingVertices; });
  if (area.empty()) return;

  std::size_t points = 0;
  UnitBox box{area.front().front().point, area.front().front().point};
  for (const Ring& ring : area) {
    points += ring.size() + kPointsPerRing;
    for (const Vertex& vertex : ring) box = box.UnitedWith({vertex.point, vertex.point});
  }
  Axis across = &UnitPoint::x, along = &UnitPoint::y;
  if (box.max.x - box.min.x < box.max.y - box.min.y) std::swap(across, along);
  const std::int32_t middle = std::midpoint(box.min.*across, box.max.*across);
  if (points <= mostPoints || middle == box.min.*across) return pieces.push_back(std::move(area));
  for (const bool upper : {false, true}) AppendPieces(Clip(area, {across, along, middle, upper}), mostPoints, pieces);
}

}  // namespace

std::vector<Area> CutArea(Area area, std::size_t mostPoints) {
  std::vector<Area> pieces;
  AppendPieces(std::move(area), mostPoints, pieces);
  return pieces;
}

}  // namespace plotvista::mkmap
