#pragma once

#include <functional>
#include <optional>

#include "shell/controls/editable_text.h"
#include "shell/controls/masked_text.h"

namespace plotvista {

/// A field of fixed format, for numbers, times and coordinates. At rest its keys go to the window, and Enter or a tap
/// starts an edit with the input panel: Left and Right move the cursor, Up and Down step what is under it, and typing
/// overwrites it. Enter keeps the result, as does a tap on another control; Esc puts the old text back.
///
/// GetText may start with blanks in place of zeros.
class SipTextField : public EditableText {
 public:
  SipTextField(Rect bounds, EntryField entry, TextStyle style = {.font = FontId::BArial15, .align = Align::Centre});

  /// Ends an edit without telling anybody.
  void SetText(EntryField entry);
  const std::string& Mask() const { return mask_; }

  bool IsEditing() const { return textBeforeEdit_.has_value(); }
  /// Takes the focus and starts an edit.
  void PlaceInputPanel();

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
  void ShowEdited();

  std::string mask_;
  MaskedText edited_;
  std::optional<std::string> textBeforeEdit_;
};

}  // namespace plotvista
