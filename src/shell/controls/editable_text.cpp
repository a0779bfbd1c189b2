#include "shell/controls/editable_text.h"

#include <algorithm>

#include "kit/desktop.h"

namespace plotvista {

void EditableText::AlignText(int width) {
  constexpr int kPadding = 5;
  constexpr int kLeastMargin = 2;
  constexpr int kBorders = 4;
  const int textWidth = TextWidth(GetText(), Style().font);
  const int start = (width - textWidth) / 2;
  const int top = Bounds().top;
  Resize({std::max(start - kPadding, kLeastMargin), top, std::min(start + textWidth + kPadding, width - kLeastMargin),
          top + TextHeight(Style().font) + kBorders - 1});
}

bool EditableText::OnTap(Point) {
  TheDesktop().SendKey(Key::Enter);
  return true;
}

}  // namespace plotvista
