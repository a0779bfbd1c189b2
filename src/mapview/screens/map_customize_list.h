#pragma once

#include "core/store/setting_values.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// The notice by which the list has the page below it start editing its data fields.
struct EditMapDataFields {};

/// Lets the user choose the pane below the map.
class MapCustomizeList : public ListPopup {
 public:
  MapCustomizeList();

 private:
  void Choose(MapPaneMode mode);
};

}  // namespace plotvista
