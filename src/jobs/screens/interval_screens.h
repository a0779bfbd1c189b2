#pragma once

#include "shell/screens.h"

namespace plotvista {

/// Chooses whether lines and areas get their vertices by time or by distance, and leads on to the interval itself.
class LogIntervalTypeScreen : public ListPopup {
 public:
  LogIntervalTypeScreen();
};

}  // namespace plotvista
