#include "kit/drawing/painter.h"

#include <algorithm>

namespace plotvista {
namespace {

/// Fainter pixels are only the fringe of a smoothed glyph.
constexpr int kInkOpacity = 96;

int AlignedLeft(Rect box, int width, Align align) {
  if (align == Align::Left) return box.left;
  return align == Align::Right ? box.right + 1 - width : box.Centred(width, 1).left;
}

}  // namespace

Painter Painter::Clipped(Rect area) const {
  Painter painter = *this;
  painter.clip_ = clip_.Intersection(area);
  return painter;
}

Painter Painter::Unlogged() const { return Painter(*surface_).Clipped(clip_); }

void Painter::SetPixel(Point point, Colour colour) {
  if (clip_.Contains(point)) surface_->At(point) = colour;
}

void Painter::FillSpan(int y, int left, int right, Colour colour) {
  const Rect span = clip_.Intersection({left, y, right, y});
  if (!span.Empty()) std::fill_n(&surface_->At(span.TopLeft()), span.Width(), colour);
}

void Painter::FillRect(Rect area, Colour colour) {
  area = area.Intersection(clip_);
  for (int y = area.top; y <= area.bottom; ++y) FillSpan(y, area.left, area.right, colour);
  if (log_) log_->PaintOver(area);
}

void Painter::DrawSurface(Point topLeft, const Surface& picture, Rect part) {
  const Point shift = topLeft - part.TopLeft();
  const Rect target = part.Intersection(picture.Bounds()).Moved(shift).Intersection(clip_);
  if (target.Empty()) return;
  const std::optional<Colour> transparent = picture.Transparent();
  for (int y = target.top; y <= target.bottom; ++y) {
    const auto from = picture.Row(y - shift.y).subspan(target.left - shift.x, target.Width());
    Colour* const to = &surface_->At({target.left, y});
    if (!transparent) {
      std::ranges::copy(from, to);
      continue;
    }
    for (std::size_t x = 0; x < from.size(); ++x) {
      if (from[x] != *transparent) to[x] = from[x];
    }
  }
  if (log_ && !transparent) log_->PaintOver(target);
}

void Painter::DrawSurfaceCentred(Rect area, const Surface& picture) {
  DrawSurface(area.Centred(picture.Width(), picture.Height()).TopLeft(), picture);
}

Rect Painter::DrawGlyphs(Point topLeft, std::string_view text, const Font& font, Colour colour) {
  Rect ink;
  while (!text.empty()) {
    const Glyph glyph = font.TakeGlyph(text);
    for (int y = 0; y < glyph.height; ++y) {
      for (int x = 0; x < glyph.width; ++x) {
        const int opacity = glyph.Opacity(x, y);
        if (opacity == 0) continue;
        const Point point = topLeft + Point{x, y};
        if (opacity >= kInkOpacity) ink = ink.Union(Rect::At(point, 1, 1));
        if (clip_.Contains(point)) surface_->At(point) = Blend(surface_->At(point), colour, opacity);
      }
    }
    topLeft.x += glyph.width;
  }
  return ink;
}

void Painter::DrawText(Point topLeft, std::string_view text, FontId font, Colour colour) {
  Log(text, DrawGlyphs(topLeft, text, GetFont(font), colour), false);
}

void Painter::DrawTextCentred(Point centre, std::string_view text, FontId font, Colour colour) {
  DrawText(centre - Point{TextWidth(text, font) / 2, TextHeight(font) / 2}, text, font, colour);
}

void Painter::DrawText(Rect box, std::string_view text, const TextStyle& style) {
  const FittedText fitted = FitText(text, style, box.Width(), box.Height());
  const Font& font = GetFont(fitted.font);
  int y = box.Centred(1, font.Height() * static_cast<int>(fitted.lines.size())).top;
  Rect ink;
  for (const std::string& line : fitted.lines) {
    ink = ink.Union(DrawGlyphs({AlignedLeft(box, font.Width(line), style.align), y}, line, font, style.colour));
    y += font.Height();
  }
  std::string asRead(text);
  if (style.multiline) std::ranges::replace(asRead, '$', ' ');
  Log(asRead, ink, fitted.shortened);
}

void Painter::Log(std::string_view text, Rect ink, bool shortened) {
  if (log_ && clip_.Overlaps(ink))
    log_->Add({std::string(text), clip_.Intersection(ink), shortened, !clip_.Contains(ink)});
}

void Painter::Cover(Rect area) {
  if (log_) log_->Cover(area.Intersection(clip_));
}

}  // namespace plotvista
