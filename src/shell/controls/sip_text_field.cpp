#include "shell/controls/sip_text_field.h"

#include <utility>

#include "kit/desktop.h"
#include "shell/screens/message_boxes.h"

namespace plotvista {

SipTextField::SipTextField(Rect bounds, EntryField entry, TextStyle style)
    : EditableText(bounds, entry.text, MaskedText::kLongest, style), entry_(entry), edited_(entry) {}

void SipTextField::SetText(EntryField entry) {
  hasChanged_ = false;
  Show(std::move(entry));
}

void SipTextField::Show(EntryField entry) {
  if (IsEditing() && HasFocus()) TheDesktop().InputPanel().Hide();
  isEditing_ = false;
  edited_ = MaskedText(entry);
  entry_ = std::move(entry);
  ShowEdited();
}

void SipTextField::SetCursor(int position) {
  edited_.SetCursor(position);
  ShowEdited();
}

void SipTextField::PlaceInputPanel() {
  isEditing_ = true;
  edited_.ShowLeadingZeros();
  ShowEdited();
  TakeFocus();
  TheDesktop().InputPanel().ShowFor(*this);
}

bool SipTextField::OnKey(Key key) {
  if (!IsEditing()) {
    if (key == Key::Enter) PlaceInputPanel();
    return key == Key::Enter;
  }
  const bool leavesScreen = key == Key::Mark || key == Key::Power;
  if (key == Key::Enter || key == Key::Escape || leavesScreen) {
    EndEdit(key == Key::Enter);
  } else {
    EditWith(key);
  }
  return !leavesScreen;
}

void SipTextField::EditWith(Key key) {
  isUntouched_ = false;
  switch (key) {
    case Key::Up: edited_.Cycle(1); break;
    case Key::Down: edited_.Cycle(-1); break;
    case Key::Right: edited_.MoveCursor(1); break;
    case Key::Left: edited_.MoveCursor(-1); break;
    case Key::Backspace: edited_.Erase(); break;
    default:
      if (const std::optional<char> character = TypedCharacter(key)) edited_.Type(*character);
  }
  ShowEdited();
}

void SipTextField::EndEdit(bool keep) {
  if (keep && !edited_.IsAsTyped()) return RefuseEdit();
  EntryField result = entry_;
  if (keep) {
    edited_.HideLeadingZeros();
    result.text = edited_.Text();
  }
  hasChanged_ |= keep && (edited_.HasTyped() || !entry_.IsUnchangedIn(result.text));
  Show(std::move(result));
  if (onEditEnd) onEditEnd(keep);
}

void SipTextField::RefuseEdit() {
  Show(EntryField(entry_));
  ShowError(TextId::InvalidValue);
  if (!IsDestroyed()) PlaceInputPanel();
}

void SipTextField::ShowEdited() {
  KitEditString::SetText(edited_.Text());
  if (!IsEditing()) return SelectAll();
  const auto [start, end] = edited_.Mark();
  MoveCursorTo(end);
  SelectRange(start, end);
}

bool SipTextField::OnTap(Point point) {
  if (!IsEditing()) EditableText::OnTap(point);
  if (std::exchange(isUntouched_, false)) return true;
  KitEditString::OnTap(point);
  SetCursor(CharacterAt(point.x));
  return true;
}

void SipTextField::OnFocusGained() {
  ShowEdited();
  if (IsEditing()) TheDesktop().InputPanel().ShowFor(*this);
}

void SipTextField::OnFocusLost() {
  // An alarm that covers the screen only interrupts the edit.
  const KitWidget* window = this;
  while (window && window != TheDesktop().FrontWindow()) window = window->Parent();
  if (IsEditing() && window) EndEdit(true);
}

}  // namespace plotvista
