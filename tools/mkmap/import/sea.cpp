#include "tools/mkmap/import/sea.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <ranges>
#include <set>

namespace plotvista::mkmap {
namespace {

using Place = std::pair<double, double>;
Place PlaceOf(MapPoint point) { return {point.x, point.y}; }

bool IsClosed(const MapPath& path) { return path.front() == path.back(); }

/// Head to tail, never turning a piece round. An island is often there twice, as a line and as an area, and stays once.
std::vector<MapPath> JoinCoastlines(std::vector<MapPath> pieces) {
  std::multimap<Place, MapPath> byStart;
  std::set<Place> islands;
  for (MapPath& piece : pieces) {
    if (IsClosed(piece) && !islands.insert(PlaceOf(std::ranges::min(piece, {}, PlaceOf))).second) continue;
    byStart.emplace(PlaceOf(piece.front()), std::move(piece));
  }
  for (auto& [start, coast] : byStart) {
    while (!IsClosed(coast)) {
      const auto next = byStart.find(PlaceOf(coast.back()));
      if (next == byStart.end()) break;
      coast.insert(coast.end(), next->second.begin() + 1, next->second.end());
      byStart.erase(next);
    }
  }
  pieces.clear();
  for (auto& [start, coast] : byStart) pieces.push_back(std::move(coast));
  return pieces;
}

/// The sides of a box. A place on them counts clockwise from the north-west corner, by 1 for each side.
class Border {
 public:
  static constexpr int kSides = 4;

  explicit Border(const MapRect& box) : box_(box) {}

  MapPoint Corner(int number) const {
    const MapPoint corners[] = {box_.min, {box_.max.x, box_.min.y}, box_.max, {box_.min.x, box_.max.y}};
    return corners[number % kSides];
  }

  double PlaceNearest(MapPoint point) const {
    const MapPoint size = box_.max - box_.min, before = point - box_.min, after = box_.max - point;
    const std::pair<double, double> gapAndPlace[] = {{before.y, before.x / size.x},
                                                     {after.x, 1 + before.y / size.y},
                                                     {after.y, 2 + after.x / size.x},
                                                     {before.x, 3 + after.y / size.y}};
    return std::ranges::min(gapAndPlace).second;
  }

  /// Clockwise, so that the box lies to the right.
  void Walk(double from, double to, MapPath& ring) const {
    if (to < from) to += kSides;
    ring.push_back(PointAt(from));
    for (int corner = static_cast<int>(from) + 1; corner < to; ++corner) ring.push_back(Corner(corner));
    ring.push_back(PointAt(to));
  }

 private:
  MapPoint PointAt(double place) const {
    const int side = static_cast<int>(place);
    return Corner(side) + (Corner(side + 1) - Corner(side)) * (place - side);
  }

  MapRect box_;
};

/// The open coasts, by the place on the border at which each comes in.
using OpenCoasts = std::multimap<double, MapPath>;

/// Follows the first coast, then the border to the next that comes in, and so on until it is back. Removes them all.
MapPath TakeRing(OpenCoasts& coasts, const Border& border) {
  MapPath ring;
  auto coast = coasts.begin();
  do {
    ring.insert(ring.end(), coast->second.begin(), coast->second.end());
    const double exit = border.PlaceNearest(ring.back());
    if (coast != coasts.begin()) coasts.erase(coast);
    coast = coasts.lower_bound(exit);
    if (coast == coasts.end()) coast = coasts.begin();
    border.Walk(exit, coast->first, ring);
  } while (coast != coasts.begin());
  coasts.erase(coast);
  return ring;
}

/// Twice its area, positive when it runs clockwise on the map.
double SignedArea(const MapPath& ring) {
  double area = 0;
  for (std::size_t i = 1; i < ring.size(); ++i) area += (ring[i - 1].x - ring[i].x) * (ring[i - 1].y + ring[i].y);
  return area;
}

}  // namespace

std::vector<MapPath> CloseCoastlines(std::vector<MapPath> coastlines, MapRect box) {
  std::vector<MapPath> coasts = JoinCoastlines(std::move(coastlines));
  for (const MapPoint point : coasts | std::views::join) box = box.UnitedWith({point, point});
  if (coasts.empty() || box.min.x == box.max.x || box.min.y == box.max.y) return {};

  const Border border(box);
  std::vector<MapPath> rings;
  OpenCoasts open;
  for (MapPath& coast : coasts) {
    if (IsClosed(coast)) {
      rings.push_back(std::move(coast));
    } else {
      open.emplace(border.PlaceNearest(coast.front()), std::move(coast));
    }
  }
  const auto size = [](const MapPath& ring) { return std::abs(SignedArea(ring)); };
  if (open.empty() && SignedArea(*std::ranges::max_element(rings, {}, size)) < 0) {
    rings.push_back({border.Corner(0), border.Corner(1), border.Corner(2), border.Corner(3)});  // All is islands.
  }
  while (!open.empty()) rings.push_back(TakeRing(open, border));
  std::ranges::stable_sort(rings, std::greater(), size);  // An outer ring first, as in any other area.
  return rings;
}

}  // namespace plotvista::mkmap
