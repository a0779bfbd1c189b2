#include "kit/controls/button.h"

namespace plotvista {

KitTextButton::KitTextButton(Rect bounds, KitText text, std::function<void()> action)
    : KitLabel(bounds, std::move(text), {.align = Align::Centre}), action_(std::move(action)) {
  SetFocusable(true);
}

KitTextButton::KitTextButton(Rect bounds, KitText text, int id) : KitTextButton(bounds, std::move(text), nullptr) {
  SetId(id);
}

void KitTextButton::Click() {
  if (action_) return action_();
  SendSignal({KitSignal::Kind::Clicked, Id()});
}

void KitTextButton::Draw(Painter& painter) {
  const bool lit = HasFocus() || IsPressed();
  const Colour face = IsPressed() ? theme::kTitleBar : lit ? theme::kFocus : theme::kButton;
  const Colour border = IsEnabled() ? theme::kBorder : theme::kRule;
  const Colour text = IsEnabled() ? Style().colour : theme::kFaintText;
  painter.FillRoundedRect(Bounds(), theme::kCornerRadius, lit ? theme::kTitleBar : border);
  painter.FillRoundedRect(Bounds().Inset(1), theme::kCornerRadius - 1, face);
  DrawContent(painter, Bounds().Inset(2, 1), lit ? theme::kFocusText : text);
}

bool KitTextButton::OnKey(Key key) {
  if (key != Key::Enter) return false;
  Click();
  return true;
}

bool KitTextButton::OnTap(Point) {
  Click();
  return true;
}

KitCheckBox::KitCheckBox(Rect bounds, KitText text, bool checked, std::function<void(bool)> onChange)
    : KitTextButton(bounds, std::move(text), nullptr), checked_(checked), onChange_(std::move(onChange)) {
  Style().align = Align::Left;
}

void KitCheckBox::Click() {
  checked_ = !checked_;
  if (onChange_) return onChange_(checked_);
  SendSignal({KitSignal::Kind::SelectionChanged, Id(), checked_});
}

void KitCheckBox::Draw(Painter& painter) {
  constexpr int kBoxSize = 13;
  if (HasFocus()) painter.FillRect(Bounds(), theme::kFocus);
  Rect room = Bounds();
  const Rect box = room.CutLeft(kBoxSize + 6).Centred(kBoxSize, kBoxSize);
  painter.FillRect(box, theme::kWindow);
  painter.DrawRect(box, theme::kBorder);
  if (checked_) {
    const Point corner = box.TopLeft();
    const Point tick[] = {corner + Point{3, 7}, corner + Point{5, 9}, corner + Point{10, 4}};
    painter.DrawPolyline(tick, {IsEnabled() ? theme::kTitleBar : theme::kFaintText, 2});
  }
  const Colour text = IsEnabled() ? Style().colour : theme::kFaintText;
  DrawContent(painter, room, HasFocus() ? theme::kFocusText : text);
}

}  // namespace plotvista
