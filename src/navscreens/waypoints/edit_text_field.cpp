#include "navscreens/waypoints/edit_text_field.h"

#include "base/text.h"
#include "kit/desktop.h"
#include "kit/theme.h"

namespace plotvista {
namespace {

constexpr FontId kHeadingFont = FontId::BArial15;
constexpr int kHeadingMargin = 6;
constexpr int kSpacerMargin = 4;
constexpr int kCursorBarHeight = 2;
/// What the columns share, which leaves room for the scroll bar.
constexpr int kColumnsWidth = 207;

bool IsHeading(std::string_view line) {
  return line.starts_with(EditTextField::kUnderlinedHeading) || line.starts_with(EditTextField::kHeading);
}

Colour InkOf(const KitWidget& field) { return field.HasFocus() ? theme::kFocusText : theme::kText; }

}  // namespace

void EditTextField::SetColumns(int count, char separator) {
  columns_ = count;
  separator_ = separator;
}

void EditTextField::Draw(Painter& painter) {
  SetFill(HasFocus() ? theme::kFocus : theme::kWindow);
  Style().colour = InkOf(*this);
  KitTextBox::Draw(painter);
  DrawCursorBar(painter);
}

bool EditTextField::OnTap(Point point) {
  if (KitTextBox::OnTap(point)) return true;
  if (CanTakeFocus()) TheDesktop().PostKey(Key::Enter);
  return CanTakeFocus();
}

int EditTextField::LineHeight(std::string_view line) const {
  if (line.empty()) return spacerHeight_.value_or(TextHeight(kHeadingFont) + kSpacerMargin);
  return IsHeading(line) ? TextHeight(kHeadingFont) + kHeadingMargin : KitTextBox::LineHeight(line);
}

void EditTextField::DrawLine(Painter& painter, std::string_view line, Rect row) const {
  if (IsHeading(line)) return DrawHeading(painter, line, row);
  if (columns_ <= 1 || line.find(separator_) == std::string_view::npos) return KitTextBox::DrawLine(painter, line, row);
  const std::vector<std::string_view> cells = Split(line, separator_);
  for (int column = 0; column < columns_ && column < std::ssize(cells); ++column) {
    KitTextBox::DrawLine(painter, cells[column], row.CutLeft(kColumnsWidth / columns_));
  }
}

void EditTextField::DrawHeading(Painter& painter, std::string_view line, Rect row) const {
  const std::string_view text = line.substr(1);
  row.CutTop(kHeadingMargin - 2);
  painter.DrawText(row, text, {.font = kHeadingFont, .colour = InkOf(*this)});
  if (line.front() != kUnderlinedHeading) return;
  painter.FillRect(Rect::At({row.left, row.bottom - 1}, TextWidth(text, kHeadingFont), 1), InkOf(*this));
}

void EditTextField::DrawCursorBar(Painter& painter) {
  const std::string text = GetText();
  if (cursorPosition_ < 1 || cursorPosition_ > std::ssize(text)) return;
  const std::string_view upTo = std::string_view(text).substr(0, cursorPosition_);
  const int start = TextWidth(upTo.substr(0, upTo.size() - 1), Style().font), end = TextWidth(upTo, Style().font);
  const Point belowLine = TextArea().TopLeft() + Point{start, TextHeight(Style().font)};
  painter.Clipped(TextArea()).FillRect(Rect::At(belowLine, end - start, kCursorBarHeight), theme::kText);
}

}  // namespace plotvista
