#include "kit/controls/label.h"

#include "kit/desktop.h"

namespace plotvista {

void KitLabel::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  if (HasFocus()) painter.FillRect(Client(), theme::kFocus);
  const Colour plain = IsEnabled() ? style_.colour : theme::kFaintText;
  DrawContent(painter, Client().Inset(2, 0), HasFocus() ? theme::kFocusText : plain);
}

void KitLabel::DrawContent(Painter& painter, Rect area, Colour textColour) const {
  const std::string text = GetText();
  if (bitmap_.Width() > 0) painter.DrawSurfaceCentred(text.empty() ? area : area.CutLeft(bitmap_.Width() + 4), bitmap_);
  TextStyle style = style_;
  style.colour = textColour;
  painter.DrawText(area, text, style);
}

bool KitLabel::OnTap(Point) {
  if (!CanTakeFocus()) return false;
  TheDesktop().PostKey(Key::Enter);
  return true;
}

}  // namespace plotvista
