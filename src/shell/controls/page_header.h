#pragma once

#include "core/store/setting_values.h"
#include "kit/controls/label.h"

namespace plotvista {

/// A data field of a navigation page: a caption above a value. The two share the height as their fonts do.
class PageHeader : public KitWidget {
 public:
  /// A function as `value` is asked at each drawing.
  explicit PageHeader(Rect bounds, KitText value = {});

  KitLabel& Caption() { return caption_; }
  KitLabel& Value() { return value_; }
  void SetValueFont(FontId font);

  /// Names the field in the caption. A kind that the user cannot choose changes nothing.
  void SetFieldByCode(NavFieldKind kind);

  /// While on, the caption can take the focus; switching it on gives it the focus.
  void SetFocusMode(bool on);

 private:
  void LayOut();

  KitLabel& caption_;
  KitLabel& value_;
};

}  // namespace plotvista
