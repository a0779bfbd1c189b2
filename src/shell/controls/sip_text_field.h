#pragma once

#include <functional>
#include <optional>
#include <string>

#include "shell/controls/editable_text.h"
#include "shell/controls/masked_text.h"

namespace plotvista {

/// A field of fixed format, for numbers, times and coordinates. At rest its keys go to the window, and Enter or a tap
/// starts an edit with the input panel: Left and Right move the cursor, Up and Down step what is under it, and typing
/// replaces what is marked, a number or a character (see MaskedText). Enter keeps the result, as does a tap on another
/// control; Esc puts the old text back. So does what was typed and did not fit, with a message, and the edit starts
/// again.
///
/// GetText may start with blanks in place of zeros.
class SipTextField : public EditableText {
 public:
  SipTextField(Rect bounds, EntryField entry, TextStyle style = {.font = FontId::BArial15, .align = Align::Centre});

  /// Ends an edit without telling anybody.
  void SetText(EntryField entry);

  bool IsEditing() const { return isEditing_; }
  /// Takes the focus and starts an edit.
  void PlaceInputPanel();

  /// Whether edits since `SetText` have changed what the text says, or typed it again: the value may have had more
  /// digits.
  bool HasChanged() const { return hasChanged_; }
  /// The text, if it has changed.
  std::optional<std::string> ChangedText() const { return HasChanged() ? std::optional(GetText()) : std::nullopt; }

  int GetCursor() const { return edited_.Cursor().start; }
  void SetCursor(int position);

  /// An edit has ended; `kept` is false after Esc.
  std::function<void(bool kept)> onEditEnd;

  bool OnKey(Key key) override;
  bool OnTap(Point point) override;
  void OnFocusGained() override;
  void OnFocusLost() override;

 private:
  void EditWith(Key key);
  void EndEdit(bool keep);
  void Show(EntryField entry);
  void RefuseEdit();
  void ShowEdited();

  EntryField entry_;  ///< As it was before the edit
  MaskedText edited_;
  bool isEditing_ = false;
  bool hasChanged_ = false;
};

}  // namespace plotvista
