#include "shell/controls/combo_box.h"

#include <algorithm>

#include "kit/desktop.h"
#include "shell/screens/popup_window.h"

namespace plotvista {
namespace {

constexpr int kButtonWidth = 15;

}  // namespace

ComboBox::ComboBox(Rect bounds, std::vector<ComboItem> items, int selectedId, std::function<void(int)> onChoose)
    : KitLabel(bounds), items_(std::move(items)), selectedId_(selectedId), onChoose_(std::move(onChoose)) {
  SetFrame(Frame::Thin);
  SetFill(theme::kWindow);
  SetFocusable(true);
  Select(selectedId);
}

void ComboBox::Select(int id) {
  selectedId_ = id;
  const auto item = std::ranges::find(items_, id, &ComboItem::id);
  SetText(item != items_.end() ? item->text : KitText());
}

void ComboBox::SetPromptText(std::optional<KitText> text) {
  if (text) return SetText(std::move(*text));
  Select(selectedId_);
}

void ComboBox::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  Rect prompt = Client();
  const Rect button = prompt.CutRight(kButtonWidth);
  painter.FillRect(button, theme::kButton);
  painter.FillArrow(button.Centre(), 4, Direction::Down, IsEnabled() ? theme::kTitleBar : theme::kFaintText);
  if (HasFocus()) painter.FillRect(prompt, theme::kFocus);
  const Colour plain = IsEnabled() ? Style().colour : theme::kFaintText;
  DrawContent(painter, prompt.Inset(3, 0), HasFocus() ? theme::kFocusText : plain);
}

bool ComboBox::OnKey(Key key) {
  if (key != Key::Enter) return false;
  if (!items_.empty()) DropDown();
  return true;
}

void ComboBox::DropDown() {
  auto& popup = TheDesktop().Add<ListPopup>(Bounds());
  popup.SetFrame(Frame::Thin);
  popup.CloseOnDeactivate();
  KitVerticalList& list = popup.AddList(Style());
  for (const ComboItem& item : items_) {
    if (item.separatorBefore) list.AddSeparator();
    list.AddToEnd(item.text, item.id);
  }
  if (!list.SelectId(selectedId_)) list.Select(KitVerticalList::kNone);
  list.onChoose = [&popup, box = KitRef(*this)](const KitListItem& item) {
    popup.Destroy();
    if (box) box->Confirm(item.id);
  };

  int height = popup.Bounds().Height() - popup.Client().Height();
  for (int row = 0; row < std::min(list.Count(), visibleRows_); ++row) height += list.Item(row).Height();
  popup.Resize(ListArea(height));
  list.Resize(popup.Client());
}

Rect ComboBox::ListArea(int height) const {
  const Rect prompt = Bounds();
  const int roomBelow = kScreenRect.bottom - prompt.bottom;
  const bool below = height <= roomBelow || roomBelow >= prompt.top;
  const Point corner{prompt.left, below ? prompt.bottom + 1 : prompt.top - height};
  return Rect::At(corner, prompt.Width(), height).Intersection(kScreenRect);
}

void ComboBox::Confirm(int id) {
  Select(id);
  if (onChoose_) onChoose_(id);
}

}  // namespace plotvista
