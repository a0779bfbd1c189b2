#include "mapview/labels/label_segments.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace plotvista {
namespace {

constexpr std::size_t kMostFittedPoints = 20;

struct Vector {
  Vector(Point from, Point to) : x(1.0 * to.x - from.x), y(1.0 * to.y - from.y) {}

  double Dot(Vector other) const { return x * other.x + y * other.y; }
  double Cross(Vector other) const { return x * other.y - y * other.x; }
  double LengthSquared() const { return Dot(*this); }

  double x;
  double y;
};

Point Moved(Point from, double dx, double dy) {
  const auto move = [](int start, double by) {
    using Limits = std::numeric_limits<int>;
    return static_cast<int>(std::clamp<double>(start + std::trunc(by), Limits::min(), Limits::max()));
  };
  return {move(from.x, dx), move(from.y, dy)};
}

/// Whether the ends of `other` lie on different sides of the line through `segment`.
bool Straddles(Segment other, Segment segment) {
  const Vector along(segment.from, segment.to);
  return along.Cross({segment.from, other.from}) * along.Cross({segment.from, other.to}) < 0;
}

double LabelSegmentError(Segment segment, Point point) {
  return Vector(point, PullOntoSegment(segment, point)).LengthSquared();
}

struct Fit {
  Segment segment;
  double error = 0;
};

/// The better diagonal of the points' bounding box.
Fit FitSegmentToPoints(std::span<const Point> points) {
  const auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &Point::y);
  const auto measure = [&](Segment diagonal) {
    Fit fit{diagonal};
    for (const Point point : points) fit.error = std::max(fit.error, LabelSegmentError(diagonal, point));
    return fit;
  };
  return std::ranges::min(
      {measure({{left.x, top.y}, {right.x, bottom.y}}), measure({{left.x, bottom.y}, {right.x, top.y}})}, {},
      &Fit::error);
}

/// Lengthens the segment over the points from `next` to `end` for as long as it still fits.
template <typename Iterator>
void ExtendFit(Segment& segment, std::vector<Point>& collected, Iterator next, Iterator end, double tolerance) {
  for (; next != end && collected.size() < kMostFittedPoints; ++next) {
    if (LabelSegmentError(segment, *next) < tolerance && next + 1 != end) continue;
    collected.push_back(*next);
    const Fit fit = FitSegmentToPoints(collected);
    if (fit.error > tolerance) return collected.pop_back();
    segment = fit.segment;
  }
}

}  // namespace

Point ClampToBox(Segment diagonal, Point point) {
  const auto [left, right] = std::minmax(diagonal.from.x, diagonal.to.x);
  const auto [top, bottom] = std::minmax(diagonal.from.y, diagonal.to.y);
  return {std::clamp(point.x, left, right), std::clamp(point.y, top, bottom)};
}

Point PullOntoSegment(Segment segment, Point point) {
  const Point inside = ClampToBox(segment, point);
  const Vector along(segment.from, segment.to), offset(segment.from, inside);
  if (along.x == 0 || along.y == 0) return inside;
  return Segment{inside, Moved(segment.from, offset.y * along.x / along.y, offset.x * along.y / along.x)}.Midpoint();
}

double PointSegmentDistanceSquared(Point point, Segment segment) {
  const Vector along(segment.from, segment.to), offset(segment.from, point);
  const double projection = along.Dot(offset);
  if (projection <= 0) return offset.LengthSquared();
  if (projection >= along.LengthSquared()) return Vector(segment.to, point).LengthSquared();
  return along.Cross(offset) * along.Cross(offset) / along.LengthSquared();
}

bool SegmentsConflict(Segment a, Segment b, double distanceSquared) {
  return (Straddles(a, b) && Straddles(b, a)) ||
         std::min({PointSegmentDistanceSquared(a.from, b), PointSegmentDistanceSquared(a.to, b),
                   PointSegmentDistanceSquared(b.from, a), PointSegmentDistanceSquared(b.to, a)}) < distanceSquared;
}

Segment ScaleSegment(Segment segment, double factor) {
  const Point middle = segment.Midpoint();
  const Vector along(segment.from, segment.to);
  const double dx = along.x * factor / 2, dy = along.y * factor / 2;
  return {Moved(middle, -dx, -dy), Moved(middle, dx, dy)};
}

std::optional<Segment> FitLabelSegment(std::span<const Point> points, std::size_t start, double toleranceSquared) {
  if (start + 1 >= points.size()) return std::nullopt;
  const auto first = points.begin() + static_cast<std::ptrdiff_t>(start);
  const auto second = std::find_if(first + 1, points.end() - 1, [&](Point point) {
    return Vector(*first, point).LengthSquared() >= toleranceSquared;
  });
  Segment segment{*first, *second};
  std::vector collected{*first, *second};
  ExtendFit(segment, collected, second + 1, points.end(), toleranceSquared);
  ExtendFit(segment, collected, std::reverse_iterator(first), points.rend(), toleranceSquared);
  return segment;
}

Segment OrderSegmentForText(Segment segment, int shift) {
  auto& [from, to] = segment;
  if (from.x == to.x ? from.y > to.y : from.x > to.x) std::swap(from, to);
  const Vector along(from, to);
  const double length = std::sqrt(along.LengthSquared());
  const double dx = along.x == 0 ? -shift : -along.y * shift / length, dy = along.x == 0 ? 0 : along.x * shift / length;
  return {Moved(from, dx, dy), Moved(to, dx, dy)};
}

}  // namespace plotvista
