#include "kit/window.h"

#include <algorithm>

#include "kit/desktop.h"

namespace plotvista {

KitWindow::KitWindow(Rect bounds, Frame frame) : KitWidget(bounds, frame) { SetFill(theme::kWindow); }

void KitWindow::Execute() {
  TheDesktop().RunUntil([this] { return IsDestroyed(); });
  Destroy();
}

void KitWindow::Expire() {
  TheDesktop().NoteExpired(Bounds());
  Destroy();
}

void KitWindow::MoveFocus(int steps) {
  std::vector<KitWidget*> controls;
  CollectFocusable(controls);
  const int count = static_cast<int>(controls.size());
  if (count == 0) return;
  const int current = static_cast<int>(std::ranges::find(controls, &FocusWithin()) - controls.begin());
  const int from = current == count && steps > 0 ? -1 : current;
  controls[((from + steps) % count + count) % count]->TakeFocus();
}

bool KitWindow::OnKey(Key key) {
  const bool back = key == Key::Up || key == Key::Left;
  if (TheDesktop().FrontWindow() != this || !(back || key == Key::Down || key == Key::Right)) return false;
  MoveFocus(back ? -1 : 1);
  return true;
}

KitTitleBar::KitTitleBar(Rect bounds, KitText text, bool backButton, Align align)
    : KitWidget(bounds), text_(std::move(text)), backButton_(backButton), align_(align) {
  SetFill(theme::kTitleBar);
}

Rect KitTitleBar::ButtonArea() const { return Bounds().CutLeft(backButton_ ? Bounds().Height() + 2 : 0); }

void KitTitleBar::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  Rect room = Bounds();
  if (backButton_) {
    const Rect button = room.CutLeft(ButtonArea().Width()).Inset(2);
    painter.FillRoundedRect(button, 2, Blend(theme::kTitleBar, theme::kTitleText, 64));
    painter.FillArrow(button.Centre(), 5, Direction::Left, theme::kTitleText);
  }
  painter.DrawText(room.Inset(4, 0), GetText(), {font_, align_, theme::kTitleText});
}

TapTarget KitTitleBar::TargetAt(Point point) const {
  return {ButtonArea().Contains(point) ? ButtonArea() : Bounds(), {}};
}

bool KitTitleBar::OnTap(Point point) {
  if (!ButtonArea().Contains(point)) return false;
  TheDesktop().PostKey(Key::Escape);
  return true;
}

KitTitleBar& KitDecoratedWindow::AddTitle(KitText text, bool backButton, Align align) {
  if (title_) title_->Destroy();
  title_ = Add<KitTitleBar>(KitWindow::Client().CutTop(theme::kTitleHeight), std::move(text), backButton, align);
  return *title_.Get();
}

Rect KitDecoratedWindow::Client() const {
  Rect client = KitWindow::Client();
  if (title_) client.CutTop(title_->Bounds().Height());
  return client;
}

KitDialog::KitDialog(Rect bounds, KitText title, Frame frame) : KitDecoratedWindow(bounds, frame) {
  AddTitle(std::move(title));
}

bool KitDialog::OnKey(Key key) {
  if (key != Key::Escape) return KitDecoratedWindow::OnKey(key);
  Destroy();
  return true;
}

}  // namespace plotvista
