#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "kit/drawing/text_layout.h"
#include "kit/drawing/text_log.h"
#include "platform/display/surface.h"

namespace plotvista {

struct Pen {
  constexpr Pen(Colour penColour, int penWidth = 1, std::uint32_t dashes = 0xFFFFFFFF)
      : colour(penColour), width(penWidth), pattern(dashes) {}

  Colour colour;
  int width;
  std::uint32_t pattern;  ///< which of each 32 steps along a line are drawn, highest bit first
};

enum class Direction { Up, Down, Left, Right };

/// Draws on a surface, within a clip rectangle. Shapes may lie far outside it (to 2^29 pixels) at no cost.
/// Angles are degrees, anticlockwise from three o'clock.
class Painter {
 public:
  explicit Painter(Surface& surface, TextLog* log = nullptr) : surface_(&surface), clip_(surface.Bounds()), log_(log) {}

  Rect Clip() const { return clip_; }
  /// A painter that is also confined to `area`.
  [[nodiscard]] Painter Clipped(Rect area) const;
  /// A painter whose texts scripts do not see: for a scale or a map, where labels slide off the edge by design.
  [[nodiscard]] Painter Unlogged() const;

  void SetPixel(Point point, Colour colour);
  void FillRect(Rect area, Colour colour);
  void FillRoundedRect(Rect area, int radius, Colour colour);
  /// The outline lies inside `area`.
  void DrawRect(Rect area, Pen pen);

  /// With both end points.
  void DrawLine(Point from, Point to, Pen pen);
  /// Inverts the pixels of such a line, so that doing it again restores them. `dashes` is a pen's pattern.
  void InvertLine(Point from, Point to, int width, std::uint32_t dashes);
  /// Dashes run on through the corners, and wide lines are joined there.
  void DrawPolyline(std::span<const Point> points, Pen pen);
  void DrawPolygon(std::span<const Point> corners, Pen pen);
  /// By the even-odd rule, with its outline.
  void FillPolygon(std::span<const Point> corners, Colour colour);
  /// The same for several rings, which may be holes of each other. `ringEnds` has the index after each ring's last.
  void FillRings(std::span<const Point> corners, std::span<const std::size_t> ringEnds, Colour colour);
  /// A solid arrowhead, `size` pixels from base to tip.
  void FillArrow(Point centre, int size, Direction direction, Colour colour);

  /// A wide pen grows inwards from `radius`.
  void DrawCircle(Point centre, int radius, Colour colour, int width = 1);
  void FillCircle(Point centre, int radius, Colour colour);
  void DrawArc(Point centre, int radius, double fromDegrees, double toDegrees, Colour colour, int width = 1);
  void FillPie(Point centre, int radius, double fromDegrees, double toDegrees, Colour colour);

  /// These leave out the picture's transparent colour. `picture` is not the painter's own surface.
  void DrawSurface(Point topLeft, const Surface& picture) { DrawSurface(topLeft, picture, picture.Bounds()); }
  void DrawSurface(Point topLeft, const Surface& picture, Rect part);
  void DrawSurfaceCentred(Rect area, const Surface& picture);

  /// One line, exactly there.
  void DrawText(Point topLeft, std::string_view text, FontId font, Colour colour);
  void DrawTextCentred(Point centre, std::string_view text, FontId font, Colour colour);
  /// Halfway down the box, and made to fit it as FitText does.
  void DrawText(Rect box, std::string_view text, const TextStyle& style);

  /// Tells the text log that `area` is about to be hidden on purpose.
  void Cover(Rect area);

 private:
  void FillSpan(int y, int left, int right, Colour colour);
  /// Returns the number of steps, for the dashes of the next line.
  int DrawSegment(Point from, Point to, Pen pen, int stepsBefore);
  /// The same, but hands each pixel once to `paint`.
  template <typename Paint>
  int WalkSegment(Point from, Point to, Pen pen, int stepsBefore, Paint paint);
  void FillRingSector(Point centre, int radius, int width, double fromDegrees, double sweepDegrees, Colour colour);
  /// Returns the rectangle around the pixels that the text sets, inside the clip or not.
  Rect DrawGlyphs(Point topLeft, std::string_view text, const Font& font, Colour colour);
  void Log(std::string_view text, Rect ink, bool shortened);

  Surface* surface_;
  Rect clip_;
  TextLog* log_;
};

}  // namespace plotvista
