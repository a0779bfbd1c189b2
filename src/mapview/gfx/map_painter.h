#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "kit/drawing/painter.h"
#include "mapview/geometry/clipping.h"
#include "mapview/gfx/ring_list.h"

namespace plotvista {

namespace map_font {
inline constexpr FontId Label = FontId::Small9;
inline constexpr FontId LargeLabel = FontId::B11Arial;
inline constexpr FontId Shield = FontId::Small8;
}  // namespace map_font

/// What sets a text off from the map below it. It is white, or black behind a white text.
enum class TextBacking {
  None,
  Shadow,  ///< one pixel to the right and down
  Halo,    ///< one pixel all round, for a text that lies on lines
  Box,
};

struct MapTextStyle {
  FontId font = map_font::Label;
  Colour colour = colour::Black;
  TextBacking backing = TextBacking::Shadow;
};

/// Of capitals, and of running text, in pixels.
inline int AverageCharWidth(FontId font) { return TextWidth("ABCDEFGH", font) / 8; }
inline int AverageMixedCharWidth(FontId font) { return TextWidth("ABcdefg ", font) / 8; }

/// A solid line. From a width of 3, the outer colour is only its border.
struct CasedPen {
  int width = 1;
  Colour outer = colour::Black;
  Colour inner = colour::Black;
};

/// The drawing operations of the map, on the map image or on a screen. Points may be anywhere in the 32-bit range, as
/// they are when a large feature is seen from close by: callers need not clip. It keeps no pen, colour or font.
class MapPainter {
 public:
  explicit MapPainter(const Painter& painter) : painter_(painter.Unlogged()) {}

  Rect Clip() const { return painter_.Clip(); }

  void DrawLine(Segment segment, Colour colour, int width = 1);
  /// A dashed line that shows on any ground, for what moves with the unit. It is the only line that is not solid.
  void InvertLine(Segment segment, int width = 1);
  /// A single point makes a dot.
  void DrawCasedPolyline(std::span<const Point> points, const CasedPen& pen);
  /// By the even-odd rule, edges included.
  void FillPolygon(const RingList& rings, Colour colour);

  /// A text is left out, and false returned, when it starts outside the clip or its height does not fit. Its end is
  /// cut.
  bool DrawText(Point topLeft, std::string_view text, const MapTextStyle& style);
  /// Turned a quarter anticlockwise.
  bool DrawTextUpward(Point bottomLeft, std::string_view text, const MapTextStyle& style);
  bool DrawTextCentred(Point centre, std::string_view text, const MapTextStyle& style);

  void DrawSymbolBitmap(const Surface& picture, Point centre);

 private:
  /// Shapes are cut to this rectangle, whose border no pen reaches from, when they leave the range that Painter takes.
  Rect Surroundings() const;
  std::optional<Segment> WithinReach(Segment segment) const;
  void DrawPolyline(std::span<const Point> points, Pen pen);

  Painter painter_;
};

}  // namespace plotvista
