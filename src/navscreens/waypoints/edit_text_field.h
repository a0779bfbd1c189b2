#pragma once

#include "kit/controls/text_box.h"

namespace plotvista {

/// A text box with headings and columns. A line that starts with one of the two markers is a heading, and an empty one
/// is a gap. When made focusable it shows the focus as white on blue, and a tap counts as Enter.
class EditTextField : public KitTextBox {
 public:
  static constexpr char kUnderlinedHeading = 8;
  static constexpr char kHeading = 9;

  using KitTextBox::KitTextBox;

  /// Plain lines are then cut at each `separator`, into at most `count` equally wide columns.
  void SetColumns(int count, char separator);
  /// Pixels; at first a gap is nearly as high as a heading.
  void SetSpacerHeight(int height) { spacerHeight_ = height; }
  /// Puts a bar under that character of a single line, counted from 1. There is none at 0 or beyond the text.
  void SetCursorPosition(int position) { cursorPosition_ = position; }

  void Draw(Painter& painter) override;
  bool OnTap(Point point) override;

 protected:
  int LineHeight(std::string_view line) const override;
  void DrawLine(Painter& painter, std::string_view line, Rect row) const override;

 private:
  void DrawHeading(Painter& painter, std::string_view line, Rect row) const;
  void DrawCursorBar(Painter& painter);

  int columns_ = 1;
  char separator_ = 0;
  std::optional<int> spacerHeight_;
  int cursorPosition_ = 0;
};

}  // namespace plotvista
