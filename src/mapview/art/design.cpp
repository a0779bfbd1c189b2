#include "mapview/art/design.h"

#include <cmath>
#include <string>

#include "base/angles.h"
#include "kit/drawing/painter.h"
#include "mapview/geometry/affine.h"

namespace plotvista::artwork {
namespace {

constexpr Colour kClear = Colour::Rgb(8, 252, 8);
constexpr int kCornerRadius = 2;
constexpr Point kGlyphCorner = {1, 1};

template <typename Visit>
void ForEachPixel(const Surface& picture, Visit visit) {
  for (int y = 0; y < picture.Height(); ++y) {
    for (int x = 0; x < picture.Width(); ++x) visit(Point{x, y});
  }
}

void AddOutline(Surface& picture, Colour colour) {
  const Surface shape = picture;
  const auto painted = [&](Point p) { return shape.Bounds().Contains(p) && shape.At(p) != kClear; };
  ForEachPixel(shape, [&](Point p) {
    const bool touches =
        painted({p.x - 1, p.y}) || painted({p.x + 1, p.y}) || painted({p.x, p.y - 1}) || painted({p.x, p.y + 1});
    if (touches && !painted(p)) picture.At(p) = colour;
  });
}

/// Rounding the turned corners to pixels would bend so small a shape, so it is painted large and sampled.
void FillTurned(Surface& picture, const Stroke& stroke, double radians) {
  constexpr int kZoom = 8;
  constexpr int kEdge = kZoom * 3 / 4;
  std::vector<Point> corners;
  for (const Point corner : stroke.points) corners.push_back({corner.x * kZoom, corner.y * kZoom});
  Surface large(picture.Width() * kZoom, picture.Height() * kZoom, kClear);
  Painter(large).FillPolygon(corners, stroke.colour);
  Painter(large).DrawPolygon(corners, {stroke.colour, kEdge});

  const MapPoint middle = ToExact({picture.Width() / 2, picture.Height() / 2});
  const double cosine = kZoom * std::cos(radians);
  const double sine = kZoom * std::sin(radians);
  const Affine toLarge = Affine{cosine, sine, -sine, cosine}.Through(middle, middle * kZoom);
  ForEachPixel(picture, [&](Point p) {
    const Point sample = RoundToPixel(toLarge(ToExact(p)));
    if (large.Bounds().Contains(sample) && large.At(sample) != kClear) picture.At(p) = stroke.colour;
  });
}

/// Painter rounds halves to the right. Painting the left half as a mirror image keeps symmetrical shapes symmetrical.
void PaintSymmetrically(Surface& picture, const Stroke& stroke) {
  const auto paint = [&](Surface& target, std::span<const Point> points) {
    Painter painter(target);
    if (stroke.tool == Tool::Fill) return painter.FillPolygon(points, stroke.colour);
    painter.SetPixel(points.front(), stroke.colour);
    painter.DrawPolyline(points, stroke.colour);
  };
  const auto mirror = [last = picture.Width() - 1](Point p) { return Point{last - p.x, p.y}; };
  std::vector<Point> mirroredPoints;
  for (const Point point : stroke.points) mirroredPoints.push_back(mirror(point));
  Surface direct(picture.Width(), picture.Height(), kClear);
  Surface mirrored = direct;
  paint(direct, stroke.points);
  paint(mirrored, mirroredPoints);
  ForEachPixel(picture, [&](Point p) {
    const Colour colour = p.x < picture.Width() / 2 ? mirrored.At(mirror(p)) : direct.At(p);
    if (colour != kClear) picture.At(p) = colour;
  });
}

void Paint(Surface& picture, const Stroke& stroke, double degrees) {
  Painter painter(picture);
  const auto& [tool, colour, points, value] = stroke;
  const std::string glyph(1, static_cast<char>(value));
  switch (tool) {
    case Tool::Line: return PaintSymmetrically(picture, stroke);
    case Tool::Fill:
      return degrees != 0 ? FillTurned(picture, stroke, ToRadians(degrees)) : PaintSymmetrically(picture, stroke);
    case Tool::Box: return painter.FillRect({points[0].x, points[0].y, points[1].x, points[1].y}, colour);
    case Tool::Plate:
      return painter.FillRoundedRect({points[0].x, points[0].y, points[1].x, points[1].y}, kCornerRadius, colour);
    case Tool::Disc: return painter.FillCircle(points[0], value, colour);
    case Tool::Ring: return painter.DrawCircle(points[0], value, colour);
    case Tool::Glyph: return painter.DrawText(kGlyphCorner, glyph, FontId::Symbols, colour);
    case Tool::Sign:
      // Glyphs are an even number of pixels wide, so the odd row and column of the plate are its shadow.
      painter.FillRoundedRect(picture.Bounds(), kCornerRadius, Blend(colour, colour::Black, 96));
      painter.FillRoundedRect(Rect::At({}, picture.Width() - 1, picture.Height() - 1), kCornerRadius, colour);
      return painter.DrawText(kGlyphCorner, glyph, FontId::Symbols, colour::White);
    case Tool::Outline: return AddOutline(picture, colour);
  }
}

}  // namespace

Surface PaintDesign(const Design& design, double degrees) {
  Surface picture(design.width, design.height, kClear);
  picture.SetTransparent(kClear);
  for (const Stroke& stroke : design.strokes) Paint(picture, stroke, degrees);
  return picture;
}

}  // namespace plotvista::artwork
