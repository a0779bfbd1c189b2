#include "kit/controls/edit_string.h"

#include <algorithm>
#include <utility>

#include "kit/desktop.h"

namespace plotvista {
namespace {

/// Where the character that starts at `position` ends. In a double-byte font it may be two bytes long.
int NextCharacter(std::string_view text, int position, FontId font) {
  std::string_view rest = text.substr(position);
  if (!rest.empty()) GetFont(font).TakeGlyph(rest);
  return static_cast<int>(text.size() - rest.size());
}

/// A lead byte cannot be told from a trail byte, so the search starts at the front.
int PreviousCharacter(std::string_view text, int position, FontId font) {
  int start = 0;
  while (NextCharacter(text, start, font) < position) start = NextCharacter(text, start, font);
  return start;
}

}  // namespace

KitEditString::KitEditString(Rect bounds, std::string_view text, int lengthLimit, TextStyle style)
    : KitWidget(bounds, Frame::Thin), lengthLimit_(std::max(lengthLimit, 0)), style_(style) {
  SetFill(theme::kWindow);
  SetFocusable(true);
  SetText(text);
  SelectAll();
}

void KitEditString::SetText(std::string_view text) {
  text_ = std::string(text.substr(0, lengthLimit_));
  firstShown_ = 0;
  MoveCursorTo(Length());
}

void KitEditString::MoveCursorTo(int position) { markStart_ = cursor_ = std::clamp(position, 0, Length()); }

void KitEditString::SelectRange(int start, int end) {
  if (start < 0 || start >= end || end > Length()) return MoveCursorTo(cursor_);
  markStart_ = start;
  cursor_ = end;
}

void KitEditString::SelectAll() {
  SelectRange(0, Length());
  isUntouched_ = true;
}

void KitEditString::Replace(int start, int end, std::string_view replacement) {
  const int added = static_cast<int>(replacement.size());
  if ((start == end && added == 0) || Length() - (end - start) + added > lengthLimit_) return;
  text_.replace(start, end - start, replacement);
  firstShown_ = std::min(firstShown_, start);
  MoveCursorTo(start + added);
  if (onChange) onChange();
}

bool KitEditString::OnKey(Key key) {
  isUntouched_ = false;
  if (const std::optional<char> typed = TypedCharacter(key)) {
    Replace(markStart_, cursor_, {&*typed, 1});
    return true;
  }
  const bool marked = markStart_ != cursor_;
  const int before = marked ? markStart_ : PreviousCharacter(text_, cursor_, style_.font);
  const int after = marked ? cursor_ : NextCharacter(text_, cursor_, style_.font);
  switch (key) {
    case Key::Backspace: Replace(before, cursor_, ""); return true;
    case Key::Delete: Replace(markStart_, after, ""); return true;
    case Key::Left: MoveCursorTo(before); return true;
    case Key::Right: MoveCursorTo(after); return true;
    case Key::Home: MoveCursorTo(0); return true;
    case Key::End: MoveCursorTo(Length()); return true;
    default: return false;
  }
}

int KitEditString::XOf(int position) const {
  const auto widthUpTo = [this](int end) { return TextWidth(std::string_view(text_).substr(0, end), style_.font); };
  const int spare = std::max(TextArea().Width() - widthUpTo(Length()), 0);
  const int indent = style_.align == Align::Left ? 0 : style_.align == Align::Centre ? spare / 2 : spare;
  return TextArea().left + indent + widthUpTo(position) - widthUpTo(firstShown_);
}

void KitEditString::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  const Rect area = TextArea();
  const Font& font = GetFont(style_.font);
  firstShown_ = 0;
  if (!HasFocus()) {
    const Colour ink = IsEnabled() ? style_.colour : theme::kFaintText;
    return painter.DrawText(area, text_, {style_.font, style_.align, ink});
  }
  painter.DrawRect(Bounds(), theme::kFocus);
  while (firstShown_ < cursor_ && XOf(cursor_) > area.right + 1)
    firstShown_ = NextCharacter(text_, firstShown_, style_.font);

  const std::string_view shown = font.Prefix(std::string_view(text_).substr(firstShown_), area.Width());
  const Rect line = area.Centred(area.Width(), font.Height());
  const Point start{XOf(firstShown_), line.top};
  const Rect mark = area.Intersection({XOf(markStart_), line.top, XOf(cursor_) - 1, line.bottom});
  painter.DrawText(start, shown, style_.font, style_.colour);
  Painter overlay = painter.Unlogged();
  if (mark.Empty()) return overlay.FillRect({XOf(cursor_), line.top, XOf(cursor_), line.bottom}, theme::kFocus);
  overlay.FillRect(mark, theme::kFocus);
  overlay.Clipped(mark).DrawText(start, shown, style_.font, theme::kFocusText);
}

int KitEditString::CharacterAt(int x) const {
  int position = firstShown_;
  while (position < Length()) {
    const int next = NextCharacter(text_, position, style_.font);
    if (XOf(next) > x) break;
    position = next;
  }
  return position;
}

bool KitEditString::OnTap(Point point) {
  TheDesktop().InputPanel().ShowFor(*this);
  if (std::exchange(isUntouched_, false) && markStart_ != cursor_) return true;
  const int tapped = CharacterAt(point.x);
  const int next = NextCharacter(text_, tapped, style_.font);
  MoveCursorTo((XOf(tapped) + XOf(next)) / 2 >= point.x ? tapped : next);
  return true;
}

void KitEditString::OnFocusGained() { TheDesktop().InputPanel().ShowFor(*this); }

}  // namespace plotvista
