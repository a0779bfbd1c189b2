#pragma once

#include <string>

#include "kit/widget.h"

namespace plotvista {

/// A line of text to edit, which scrolls sideways. Typing replaces what is marked; each change by the user calls
/// `onChange`. A tap puts the cursor there, but the first one leaves a text that is wholly marked as it is. Enter, Esc,
/// Up and Down go on to the window. The input panel is shown while the field has the focus.
class KitEditString : public KitWidget {
 public:
  /// A longer text is cut to `lengthLimit`. It starts wholly marked.
  KitEditString(Rect bounds, std::string_view text, int lengthLimit, TextStyle style = {.font = FontId::BArial15});

  const std::string& GetText() const { return text_; }
  /// Puts the cursor at the end, and marks nothing.
  void SetText(std::string_view text);
  TextStyle& Style() { return style_; }

  int Cursor() const { return cursor_; }
  /// Clears the marking.
  void MoveCursorTo(int position);
  /// Marks [start, end) when that is a part of the text, else nothing.
  void SelectRange(int start, int end);
  void SelectAll();
  /// Equal when nothing is marked.
  int GetMarkStart() const { return markStart_; }
  int GetMarkEnd() const { return cursor_; }

  std::function<void()> onChange;

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;
  TapTarget TargetAt(Point) const override { return {Bounds(), isUntouched_ ? "untouched" : ""}; }
  bool OnTap(Point point) override;
  void OnFocusGained() override;

 protected:
  /// The one that is seen at this column of the screen, or the end of the text.
  int CharacterAt(int x) const;

  /// The user has neither tapped nor typed since the whole text was marked.
  bool isUntouched_ = false;

 private:
  int Length() const { return static_cast<int>(text_.size()); }
  Rect TextArea() const { return Client().Inset(3, 0); }
  /// Where the character at `position` starts on the screen.
  int XOf(int position) const;
  void Replace(int start, int end, std::string_view replacement);

  std::string text_;
  int lengthLimit_;
  TextStyle style_;
  int markStart_ = 0;  ///< the marking runs from here to the cursor
  int cursor_ = 0;
  int firstShown_ = 0;
};

}  // namespace plotvista
