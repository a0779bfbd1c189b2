#include "mapview/gfx/map_painter.h"

namespace plotvista {
namespace {

constexpr int kHalfOpaque = 128;

/// Calls `visit` with each pixel that the text sets, counted from its top left corner.
template <typename Visit>
void ForEachInkPixel(std::string_view text, const Font& font, Visit visit) {
  for (int left = 0; !text.empty();) {
    const Glyph glyph = font.TakeGlyph(text);
    for (int y = 0; y < glyph.height; ++y) {
      for (int x = 0; x < glyph.width; ++x) {
        if (glyph.Opacity(x, y) >= kHalfOpaque) visit(Point{left + x, y});
      }
    }
    left += glyph.width;
  }
}

/// `place` takes a pixel of the upright text to where it is drawn.
template <typename Place>
void DrawBacking(Painter& painter, std::string_view text, const MapTextStyle& style, Place place) {
  const Font& font = GetFont(style.font);
  const Colour backing = style.colour == colour::White ? colour::Black : colour::White;
  const auto dot = [&](Point pixel) { return Rect::At(place(pixel), 1, 1); };
  switch (style.backing) {
    case TextBacking::None: return;
    case TextBacking::Shadow:
      return ForEachInkPixel(text, font, [&](Point ink) { painter.SetPixel(place(ink + Point{1, 1}), backing); });
    case TextBacking::Halo:
      return ForEachInkPixel(text, font, [&](Point ink) { painter.FillRect(dot(ink).Inset(-1), backing); });
    case TextBacking::Box:
      return painter.FillRect(dot({0, 0}).Union(dot({font.Width(text), font.Height() - 1})), backing);
  }
}

}  // namespace

bool MapPainter::DrawText(Point topLeft, std::string_view text, const MapTextStyle& style) {
  if (text.empty() || !Clip().Contains(topLeft) || topLeft.y + TextHeight(style.font) - 1 > Clip().bottom) return false;
  DrawBacking(painter_, text, style, [&](Point pixel) { return topLeft + pixel; });
  painter_.DrawText(topLeft, text, style.font, style.colour);
  return true;
}

bool MapPainter::DrawTextUpward(Point bottomLeft, std::string_view text, const MapTextStyle& style) {
  const Font& font = GetFont(style.font);
  if (text.empty() || !Clip().Contains(bottomLeft) || bottomLeft.x + font.Height() - 1 > Clip().right) return false;
  const auto place = [&](Point pixel) { return bottomLeft + Point{pixel.y, -pixel.x}; };
  DrawBacking(painter_, text, style, place);
  ForEachInkPixel(text, font, [&](Point ink) { painter_.SetPixel(place(ink), style.colour); });
  return true;
}

bool MapPainter::DrawTextCentred(Point centre, std::string_view text, const MapTextStyle& style) {
  return Clip().Contains(centre) &&
         DrawText(centre - Point{TextWidth(text, style.font) / 2, TextHeight(style.font) / 2}, text, style);
}

}  // namespace plotvista
