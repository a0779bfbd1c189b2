#include "mapview/geometry/clipping.h"

#include <limits>

namespace plotvista {
namespace {

constexpr double kNever = std::numeric_limits<double>::infinity();

/// How the line through a segment crosses the band between two parallel sides of the rectangle. Times run from 0 at
/// the start of the segment to 1 at its end.
struct Crossing {
  Crossing(int from, int to, int lowSide, int highSide)
      : start(from), length(static_cast<double>(to) - from), low(lowSide), high(highSide) {
    const bool rising = length > 0 || (length == 0 && from > high);
    entrySide = rising ? low : high;
    exitSide = rising ? high : low;
    if (length != 0) {
      entry = (entrySide - start) / length;
      exit = (exitSide - start) / length;
    } else if (from < low || from > high) {
      exit = -kNever;
    }
  }

  int At(double time) const { return static_cast<int>(std::clamp<double>(start + length * time, low, high)); }
  /// On the side itself where that is the one crossed, whatever the rounding.
  int OnEntering(double time) const { return time == entry ? entrySide : At(time); }
  int OnLeaving(double time) const { return time == exit ? exitSide : At(time); }

  double start;
  double length;
  int low;
  int high;
  int entrySide;
  int exitSide;
  double entry = -kNever;
  double exit = kNever;
};

/// The same for both pairs of sides: the line is inside from `entry` to `exit`.
struct Passage {
  Passage(Segment segment, Rect rect)
      : x(segment.from.x, segment.to.x, rect.left, rect.right),
        y(segment.from.y, segment.to.y, rect.top, rect.bottom),
        entry(std::max(x.entry, y.entry)),
        exit(std::min(x.exit, y.exit)) {}

  Point EntryPoint() const { return {x.OnEntering(entry), y.OnEntering(entry)}; }
  Point ExitPoint() const { return {x.OnLeaving(exit), y.OnLeaving(exit)}; }

  Crossing x;
  Crossing y;
  double entry;
  double exit;
};

/// Appends the visible part of an edge without its start, and the corners that the edge passes on the outside.
void AppendClippedEdge(Segment edge, Rect rect, std::vector<Point>& ring) {
  const Passage passage(edge, rect);
  const auto& [x, y, entry, exit] = passage;
  const double lastExit = std::max(x.exit, y.exit);
  if (lastExit <= 0) return;
  if (exit < entry) {
    if (exit > 0 && exit <= 1) {
      ring.push_back(x.entry < y.entry ? Point{x.exitSide, y.entrySide} : Point{x.entrySide, y.exitSide});
    }
  } else if (exit > 0 && entry <= 1) {
    if (entry > 0) ring.push_back(passage.EntryPoint());
    ring.push_back(exit < 1 ? passage.ExitPoint() : edge.to);
  }
  if (lastExit <= 1) ring.push_back({x.exitSide, y.exitSide});
}

/// A bit for each side of the rectangle that the point lies beyond. What joins two points with a common bit stays
/// outside.
unsigned SidesPassed(Point point, Rect rect) {
  return unsigned{point.x < rect.left} | unsigned{point.x > rect.right} << 1 | unsigned{point.y < rect.top} << 2 |
         unsigned{point.y > rect.bottom} << 3;
}

}  // namespace

std::optional<Segment> ClipSegmentToRect(Segment segment, Rect rect) {
  if (rect.Empty()) return std::nullopt;
  const Passage passage(segment, rect);
  if (std::max(passage.entry, 0.0) > std::min(passage.exit, 1.0)) return std::nullopt;
  return Segment{passage.entry > 0 ? passage.EntryPoint() : segment.from,
                 passage.exit < 1 ? passage.ExitPoint() : segment.to};
}

std::vector<Point> ClipPointListToRect(std::span<const Point> ring, Rect rect) {
  std::vector<Point> clipped;
  if (rect.Empty()) return clipped;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const Segment edge = {ring[i], ring[(i + 1) % ring.size()]};
    if (edge.from != edge.to) AppendClippedEdge(edge, rect, clipped);
  }
  return clipped;
}

std::vector<Point> ShortenRingOutsideRect(std::span<const Point> ring, Rect rect) {
  std::vector<Point> shortened(ring.size());
  auto end = shortened.begin();
  unsigned before = 0, last = 0;  // The sides that the last two points lie beyond.
  for (const Point point : ring) {
    const unsigned sides = SidesPassed(point, rect);
    if (before & last & sides) {
      --end;
    } else {
      before = last;
    }
    *end++ = point;
    last = sides;
  }
  shortened.erase(end, shortened.end());
  return shortened;
}

}  // namespace plotvista
