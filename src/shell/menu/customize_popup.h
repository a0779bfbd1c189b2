#pragma once

#include "core/store/setting_fields.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// Lets the user choose what a data field of a page shows, and stores the choice in the field's setting.
class CustomizePopup : public ListPopup {
 public:
  explicit CustomizePopup(Setting<NavFieldKind> field);

  bool OnKey(Key key) override;
};

}  // namespace plotvista
