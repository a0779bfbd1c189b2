#pragma once

#include "shell/screens/popup_window.h"

namespace plotvista {

/// "Select Item": the map's objects and the waypoints under the cursor, each of which leads to its details. It is for
/// a `CursorInfo` that has highlights.
class MapPickList : public ListPopup {
 public:
  MapPickList();
};

}  // namespace plotvista
