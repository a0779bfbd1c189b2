#include "kit/controls/button.h"

namespace plotvista {

KitTextButton::KitTextButton(Rect bounds, KitText text, std::function<void()> action)
    : KitLabel(bounds, std::move(text), {.align = Align::Centre}), action_(std::move(action)) {
  SetFocusable(true);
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
  action_();
  return true;
}

bool KitTextButton::OnTap(Point) {
  action_();
  return true;
}

}  // namespace plotvista
