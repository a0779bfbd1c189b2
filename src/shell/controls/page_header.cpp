#include "shell/controls/page_header.h"

#include "core/fields/nav_fields.h"

namespace plotvista {

PageHeader::PageHeader(Rect bounds, KitText value)
    : KitWidget(bounds, Frame::Thin),
      caption_(Add<KitLabel>(bounds, KitText(), TextStyle{.font = FontId::BArial15})),
      value_(Add<KitLabel>(bounds, std::move(value), TextStyle{.font = FontId::BArial19, .align = Align::Centre})) {
  SetFill(theme::kWindow);
  caption_.SetFill(theme::kButton);
  LayOut();
}

void PageHeader::SetValueFont(FontId font) {
  value_.Style().font = font;
  LayOut();
}

void PageHeader::SetFieldByCode(NavFieldKind kind) {
  for (const NavFieldChoice& choice : NavDataFieldChoices()) {
    if (choice.kind == kind) caption_.SetText(choice.label);
  }
}

void PageHeader::SetFocusMode(bool on) {
  caption_.SetFocusable(on);
  if (on) caption_.TakeFocus();
}

void PageHeader::LayOut() {
  const int captionHeight = TextHeight(caption_.Style().font);
  const int valueHeight = TextHeight(value_.Style().font);
  Rect room = Client();
  caption_.Resize(room.CutTop(room.Height() * captionHeight / (captionHeight + valueHeight)));
  value_.Resize(room);
}

}  // namespace plotvista
