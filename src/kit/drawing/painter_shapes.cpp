#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "base/angles.h"
#include "kit/drawing/painter.h"

namespace plotvista {
namespace {

constexpr double kFullTurn = 360;

/// The pixels on either side of the centre in row `dy` of a disc; -1 where the row misses it.
int HalfChord(int radius, int dy) {
  const double square = (radius + 0.5) * (radius + 0.5) - static_cast<double>(dy) * dy;
  return radius < 0 || square < 0 ? -1 : static_cast<int>(std::sqrt(square));
}

int Interpolate(int from, int to, int step, int steps) {
  if (steps == 0) return from;
  return from + static_cast<int>(std::floor((static_cast<double>(to) - from) * step / steps + 0.5));
}

using Crossing = std::pair<int, int>;  // row, column

/// Adds the places where the edges of a ring cross the rows of `clip`.
void AddCrossings(std::span<const Point> ring, Rect clip, std::vector<Crossing>& crossings) {
  for (std::size_t i = 0; i < ring.size(); ++i) {
    Point upper = ring[i];
    Point lower = ring[i + 1 < ring.size() ? i + 1 : 0];
    if (upper.y > lower.y) std::swap(upper, lower);
    // Without its last row, so that a corner between two edges counts once.
    for (int y = std::max(upper.y, clip.top); y < std::min(lower.y, clip.bottom + 1); ++y) {
      crossings.emplace_back(y, Interpolate(upper.x, lower.x, y - upper.y, lower.y - upper.y));
    }
  }
}

/// The same angle within [0, 360).
double WrapDegrees(double degrees) { return degrees - kFullTurn * std::floor(degrees / kFullTurn); }

double Sweep(double fromDegrees, double toDegrees) {
  return toDegrees >= fromDegrees ? toDegrees - fromDegrees : WrapDegrees(toDegrees - fromDegrees);
}

}  // namespace

void Painter::FillRoundedRect(Rect area, int radius, Colour colour) {
  for (int y = std::max(area.top, clip_.top); y <= std::min(area.bottom, clip_.bottom); ++y) {
    const int fromEdge = std::min(y - area.top, area.bottom - y);
    const int indent = fromEdge < radius ? radius - HalfChord(radius, radius - fromEdge) : 0;
    FillSpan(y, area.left + indent, area.right - indent, colour);
  }
  if (log_) log_->PaintOver(area.Intersection(clip_));
}

void Painter::DrawRect(Rect area, Pen pen) {
  for (int ring = 0; ring < pen.width && !area.Empty(); ++ring, area = area.Inset(1)) {
    const Point corners[] = {
        area.TopLeft(), {area.right, area.top}, {area.right, area.bottom}, {area.left, area.bottom}};
    DrawPolygon(corners, {pen.colour, 1, pen.pattern});
  }
}

template <typename Paint>
int Painter::WalkSegment(Point from, Point to, Pen pen, int stepsBefore, Paint paint) {
  // A steep line is walked with x and y exchanged, so that each step moves one pixel along x.
  const bool steep = std::abs(to.y - from.y) > std::abs(to.x - from.x);
  Rect clip = clip_;
  if (steep) {
    std::swap(from.x, from.y);
    std::swap(to.x, to.y);
    clip = {clip_.top, clip_.left, clip_.bottom, clip_.right};
  }
  const int steps = std::abs(to.x - from.x);
  if (std::max(from.y, to.y) + pen.width < clip.top || std::min(from.y, to.y) - pen.width > clip.bottom) return steps;
  const double slant = steps > 0 && pen.width > 1 ? std::hypot(steps, to.y - from.y) / steps : 1;
  const int thickness = static_cast<int>(std::lround(pen.width * slant));

  const int last = std::min(std::max(from.x, to.x), clip.right);
  for (int x = std::max(std::min(from.x, to.x), clip.left); x <= last; ++x) {
    const int step = std::abs(x - from.x);
    if ((pen.pattern << (stepsBefore + step) % 32 >> 31) == 0) continue;
    const int top = Interpolate(from.y, to.y, step, steps) - thickness / 2;
    for (int y = std::max(top, clip.top); y <= std::min(top + thickness - 1, clip.bottom); ++y) {
      paint(surface_->At(steep ? Point{y, x} : Point{x, y}));
    }
  }
  return steps;
}

int Painter::DrawSegment(Point from, Point to, Pen pen, int stepsBefore) {
  return WalkSegment(from, to, pen, stepsBefore, [&](Colour& pixel) { pixel = pen.colour; });
}

void Painter::InvertLine(Point from, Point to, int width, std::uint32_t dashes) {
  WalkSegment(from, to, {colour::White, width, dashes}, 0, [](Colour& pixel) { pixel.bits ^= colour::White.bits; });
}

void Painter::DrawLine(Point from, Point to, Pen pen) { DrawSegment(from, to, pen, 0); }

void Painter::DrawPolyline(std::span<const Point> points, Pen pen) {
  const bool joined = pen.width > 2 && ~pen.pattern == 0;
  int steps = 0;
  for (std::size_t i = 1; i < points.size(); ++i) {
    steps = (steps + DrawSegment(points[i - 1], points[i], pen, steps)) % 32;
    if (joined && i > 1) FillCircle(points[i - 1], (pen.width - 1) / 2, pen.colour);
  }
}

void Painter::DrawPolygon(std::span<const Point> corners, Pen pen) {
  if (corners.empty()) return;
  DrawPolyline(corners, pen);
  DrawLine(corners.back(), corners.front(), pen);
}

void Painter::FillPolygon(std::span<const Point> corners, Colour colour) {
  FillRings(corners, std::array{corners.size()}, colour);
}

void Painter::FillRings(std::span<const Point> corners, std::span<const std::size_t> ringEnds, Colour colour) {
  std::vector<Crossing> crossings;
  std::size_t start = 0;
  for (const std::size_t end : ringEnds) {
    const std::span<const Point> ring = corners.subspan(start, end - start);
    AddCrossings(ring, clip_, crossings);
    DrawPolygon(ring, colour);
    start = end;
  }
  // They come as one sorted run for each edge, which suits a merge sort and is a bad case for std::sort.
  std::ranges::stable_sort(crossings);
  for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
    FillSpan(crossings[i].first, crossings[i].second, crossings[i + 1].second, colour);
  }
}

void Painter::FillArrow(Point centre, int size, Direction direction, Colour colour) {
  const bool vertical = direction == Direction::Up || direction == Direction::Down;
  const int sign = direction == Direction::Up || direction == Direction::Left ? 1 : -1;
  for (int half = 0; half < size; ++half) {
    const int along = sign * (half - size / 2);
    const Point middle = centre + (vertical ? Point{0, along} : Point{along, 0});
    const Point across = vertical ? Point{half, 0} : Point{0, half};
    DrawLine(middle - across, middle + across, colour);
  }
}

void Painter::FillRingSector(Point centre, int radius, int width, double fromDegrees, double sweepDegrees,
                             Colour colour) {
  const auto fill = [&](int y, int left, int right) {
    if (sweepDegrees >= kFullTurn) return FillSpan(y, left, right, colour);
    for (int x = std::max(left, clip_.left); x <= std::min(right, clip_.right); ++x) {
      const double degrees = ToDegrees(std::atan2(centre.y - y, x - centre.x));
      if (Point{x, y} == centre || WrapDegrees(degrees - fromDegrees) <= sweepDegrees) SetPixel({x, y}, colour);
    }
  };
  for (int y = std::max(centre.y - radius, clip_.top); y <= std::min(centre.y + radius, clip_.bottom); ++y) {
    const int outer = HalfChord(radius, y - centre.y);
    const int hole = std::min(HalfChord(radius - width, y - centre.y), outer - 1);
    fill(y, centre.x - outer, centre.x - hole - 1);
    fill(y, centre.x + hole + 1, centre.x + outer);
  }
}

void Painter::DrawCircle(Point centre, int radius, Colour colour, int width) {
  FillRingSector(centre, radius, width, 0, kFullTurn, colour);
}

void Painter::FillCircle(Point centre, int radius, Colour colour) { DrawCircle(centre, radius, colour, radius + 1); }

void Painter::DrawArc(Point centre, int radius, double fromDegrees, double toDegrees, Colour colour, int width) {
  FillRingSector(centre, radius, width, fromDegrees, Sweep(fromDegrees, toDegrees), colour);
}

void Painter::FillPie(Point centre, int radius, double fromDegrees, double toDegrees, Colour colour) {
  DrawArc(centre, radius, fromDegrees, toDegrees, colour, radius + 1);
}

}  // namespace plotvista
