#include "mapview/gfx/map_painter.h"

#include <algorithm>

namespace plotvista {
namespace {

constexpr int kPainterReach = 1 << 24;
constexpr Rect kPainterRange = {-kPainterReach, -kPainterReach, kPainterReach, kPainterReach};
constexpr int kWidestPen = 256;
constexpr int kNarrowestCasedPen = 3;
constexpr std::uint32_t kInvertedDashes = 0xFFF0FFF0;

bool InPainterRange(std::span<const Point> points) {
  return std::ranges::all_of(points, [](Point point) { return kPainterRange.Contains(point); });
}

}  // namespace

Rect MapPainter::Surroundings() const { return Clip().Inset(-kWidestPen); }

std::optional<Segment> MapPainter::WithinReach(Segment segment) const {
  if (kPainterRange.Contains(segment.from) && kPainterRange.Contains(segment.to)) return segment;
  return ClipSegmentToRect(segment, Surroundings());
}

void MapPainter::DrawLine(Segment segment, Colour colour, int width) {
  if (const auto part = WithinReach(segment)) painter_.DrawLine(part->from, part->to, {colour, std::max(width, 1)});
}

void MapPainter::InvertLine(Segment segment, int width) {
  if (const auto part = WithinReach(segment)) painter_.InvertLine(part->from, part->to, width, kInvertedDashes);
}

void MapPainter::DrawPolyline(std::span<const Point> points, Pen pen) {
  if (points.size() == 1) return DrawLine({points[0], points[0]}, pen.colour, pen.width);
  // Runs of points within range are drawn whole, for their joins.
  while (points.size() > 1) {
    const auto outside = std::ranges::find_if_not(points, [](Point point) { return kPainterRange.Contains(point); });
    const auto run = static_cast<std::size_t>(outside - points.begin());
    if (run > 1) {
      painter_.DrawPolyline(points.first(run), pen);
    } else {
      DrawLine({points[0], points[1]}, pen.colour, pen.width);
    }
    points = points.subspan(run > 1 ? run - 1 : 1);
  }
}

void MapPainter::DrawCasedPolyline(std::span<const Point> points, const CasedPen& pen) {
  DrawPolyline(points, {pen.outer, pen.width});
  if (pen.width >= kNarrowestCasedPen && pen.inner != pen.outer) DrawPolyline(points, {pen.inner, pen.width - 2});
}

void MapPainter::FillPolygon(const RingList& rings, Colour colour) {
  // Most of a large area, such as the sea along a coast, lies out of sight.
  const auto cut = InPainterRange(rings.Points()) ? ShortenRingOutsideRect : ClipPointListToRect;
  RingList nearby;
  for (std::size_t i = 0; i < rings.Count(); ++i) nearby.Add(cut(rings.Ring(i), Surroundings()));
  painter_.FillRings(nearby.Points(), nearby.Ends(), colour);
}

void MapPainter::DrawSymbolBitmap(const Surface& picture, Point centre) {
  if (kPainterRange.Contains(centre)) {
    painter_.DrawSurface(centre - Point{picture.Width() / 2, picture.Height() / 2}, picture);
  }
}

}  // namespace plotvista
