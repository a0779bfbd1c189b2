#pragma once

#include "kit/controls/edit_string.h"

namespace plotvista {

/// An edit string at rest: it is wholly marked while it has the focus, shows no input panel, and leaves all keys to
/// its window. A tap counts as Enter.
class EditableText : public KitEditString {
 public:
  using KitEditString::KitEditString;

  /// Shrinks or grows it to its text, centred within the columns 0 to `width` of the screen.
  void AlignText(int width);

  bool OnKey(Key) override { return false; }
  bool OnTap(Point point) override;
  void OnFocusGained() override { SelectAll(); }
};

}  // namespace plotvista
