#include "kit/controls/scroll_bar.h"

#include <algorithm>

#include "kit/theme.h"

namespace plotvista {

Rect ScrollBar::Thumb() const {
  constexpr int kLeastHeight = 8;
  const Rect track = area.Inset(2, kWidth);
  const int height = std::min(std::max(track.Height() * shown / std::max(total, 1), kLeastHeight), track.Height());
  const int offset = (track.Height() - height) * first / std::max(total - shown, 1);
  return Rect::At(track.TopLeft() + Point{0, offset}, track.Width(), height);
}

void ScrollBar::Draw(Painter& painter) const {
  const auto ink = [](bool more) { return more ? theme::kTitleBar : theme::kRule; };
  painter.FillRect(area, theme::kButton);
  Rect ends = area;
  painter.FillArrow(ends.CutTop(kWidth).Centre(), 4, Direction::Up, ink(first > 0));
  painter.FillArrow(ends.CutBottom(kWidth).Centre(), 4, Direction::Down, ink(first + shown < total));
  painter.FillRoundedRect(Thumb(), 2, theme::kBorder);
}

int ScrollBar::FirstAfterSwipe(Point start, Point now) const {
  const int distance = now.y - start.y;
  const int rows = area.Contains(start) ? distance * total / std::max(area.Inset(0, kWidth).Height(), 1)
                                        : -distance * shown / std::max(area.Height(), 1);
  return std::clamp(first + rows, 0, std::max(total - shown, 0));
}

int ScrollBar::FirstAfterTap(Point point) const {
  const bool onArrow = !area.Inset(0, kWidth).Contains(point);
  const int direction = (point.y > Thumb().bottom) - (point.y < Thumb().top);
  return std::clamp(first + direction * (onArrow ? 1 : shown), 0, std::max(total - shown, 0));
}

}  // namespace plotvista
