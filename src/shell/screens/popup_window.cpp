#include "shell/screens/popup_window.h"

#include "kit/desktop.h"

namespace plotvista {

bool PopupWindow::OnKey(Key key) {
  if (key != Key::Escape && !IsFunctionKey(key)) return KitDecoratedWindow::OnKey(key);
  Destroy();
  if (IsFunctionKey(key)) {
    TheDesktop().PostKey(key);  // Queued, so that whoever ran this popup modally finishes first.
  } else if (onCancel) {
    onCancel();
  }
  return true;
}

TitledDialog::TitledDialog(KitText title, TitleButton button) {
  AddTitle(std::move(title), button == TitleButton::Back);
}

Rect TitledDialog::Client() const {
  constexpr int kGapBelowTitle = 2;
  Rect client = PopupWindow::Client();
  if (TitleBar()) client.CutTop(kGapBelowTitle);
  return client;
}

ListPopup::ListPopup(Rect bounds, KitText title, TitleButton button) : ListPopup(bounds) {
  AddTitle(std::move(title), button == TitleButton::Back);
}

void ListPopup::OnFocusLost() {
  if (closeOnDeactivate_) Destroy();
}

void ListPopup::OnPenOutside() {
  if (closeOnDeactivate_) Destroy();
}

}  // namespace plotvista
