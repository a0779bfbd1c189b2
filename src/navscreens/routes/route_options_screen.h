#pragma once

#include "shell/screens.h"

namespace plotvista {

/// "Vert. Profile": the menu of the lines whose elevation profile can be shown. It needs the map.
class RouteOptionsScreen : public ListPopup {
 public:
  RouteOptionsScreen();
};

}  // namespace plotvista
