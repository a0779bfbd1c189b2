#include "kit/controls/text_box.h"

#include <algorithm>

namespace plotvista {

KitTextBox::KitTextBox(Rect bounds, KitText text, TextStyle style, Frame frame)
    : KitWidget(bounds, frame), text_(std::move(text)), style_(style) {
  SetFill(theme::kWindow);
}

void KitTextBox::SetText(KitText text) {
  text_ = std::move(text);
  first_ = 0;
}

int KitTextBox::LineHeight(std::string_view) const { return TextHeight(style_.font); }

void KitTextBox::DrawLine(Painter& painter, std::string_view line, Rect row) const {
  painter.DrawText(row, line, {style_.font, style_.align, style_.colour});
}

KitTextBox::Layout KitTextBox::LayOut(Rect area) const {
  std::string text = GetText();
  const char lineBreak = style_.multiline ? '$' : '\n';
  if (text.ends_with(lineBreak)) text.pop_back();
  const std::vector<std::string_view> lines = WrapText(text, style_.font, area.Width(), lineBreak);
  const int count = static_cast<int>(lines.size());
  const auto fitting = [&](int from, int direction) {
    int rows = 0;
    for (int room = area.Height(); from >= 0 && from < count && (room -= LineHeight(lines[from])) >= 0; ++rows) {
      from += direction;
    }
    return std::max(rows, 1);
  };
  const int lastFirst = count - fitting(count - 1, -1);
  const int first = std::min(first_, lastFirst);
  const ScrollBar bar{Client().CutRight(ScrollBar::kWidth), first, fitting(first, 1), count};
  return {{lines.begin(), lines.end()}, area, first, lastFirst, bar};
}

KitTextBox::Layout KitTextBox::LayOut() const {
  Rect area = TextArea();
  if (Layout whole = LayOut(area); whole.lastFirst == 0) return whole;
  area.CutRight(ScrollBar::kWidth);
  return LayOut(area);
}

void KitTextBox::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  Layout layout = LayOut();
  if (layout.lastFirst > 0) layout.bar.Draw(painter);
  if (HasFocus()) painter.DrawRect(Bounds(), {theme::kFocus, 2});
  for (int index = layout.first; index < layout.first + layout.bar.shown; ++index) {
    const std::string& line = layout.lines[index];
    DrawLine(painter, line, layout.area.CutTop(std::min(LineHeight(line), layout.area.Height())));
  }
}

bool KitTextBox::OnKey(Key key) {
  const bool back = key == Key::Up || key == Key::PageUp;
  if (!back && key != Key::Down && key != Key::PageDown) return false;
  const Layout layout = LayOut();
  const int lines = key == Key::Up || key == Key::Down ? 1 : layout.bar.shown;
  first_ = std::clamp(layout.first + (back ? -lines : lines), 0, layout.lastFirst);
  return first_ != layout.first;
}

bool KitTextBox::OnPenDown(Point) {
  barAtPenDown_ = LayOut().bar;
  return true;
}

bool KitTextBox::OnSwipe(Point start, Point now) {
  first_ = barAtPenDown_.FirstAfterSwipe(start, now);
  return first_ != barAtPenDown_.first;
}

bool KitTextBox::OnTap(Point point) {
  const Layout layout = LayOut();
  if (layout.lastFirst == 0 || !layout.bar.area.Contains(point)) return false;
  first_ = layout.bar.FirstAfterTap(point);
  return true;
}

}  // namespace plotvista
