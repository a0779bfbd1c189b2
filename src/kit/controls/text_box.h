#pragma once

#include "kit/controls/scroll_bar.h"
#include "kit/kit_text.h"
#include "kit/widget.h"

namespace plotvista {

/// A longer text to read: wrapped between words, with a new line at each line feed (at each "$" instead in a multi-line
/// style), and with a scroll bar when it does not fit. A swipe scrolls it, as do Up, Down, Page Up and Page Down, which
/// are passed on at its ends. They reach it when it is made focusable, or when its window calls OnKey.
class KitTextBox : public KitWidget {
 public:
  explicit KitTextBox(Rect bounds, KitText text = {}, TextStyle style = {.font = theme::kBodyFont},
                      Frame frame = Frame::Thin);

  std::string GetText() const { return text_.Get(); }
  /// Scrolls back to the top.
  void SetText(KitText text);
  TextStyle& Style() { return style_; }

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;
  bool OnPenDown(Point point) override;
  bool OnSwipe(Point start, Point now) override;
  bool OnTap(Point point) override;

 protected:
  /// Where the lines are drawn, from its top on.
  Rect TextArea() const { return Client().Inset(3, 1); }
  /// For a box with headings or columns.
  virtual int LineHeight(std::string_view line) const;
  virtual void DrawLine(Painter& painter, std::string_view line, Rect row) const;

 private:
  struct Layout {
    std::vector<std::string> lines;
    Rect area;
    int first = 0;
    int lastFirst = 0;  ///< `first` when scrolled to the end
    ScrollBar bar;
  };

  Layout LayOut() const;
  Layout LayOut(Rect area) const;

  KitText text_;
  TextStyle style_;
  int first_ = 0;
  ScrollBar barAtPenDown_;
};

}  // namespace plotvista
