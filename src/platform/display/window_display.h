#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "platform/display/display.h"
#include "platform/display/window_layout.h"

namespace plotvista {

/// Opens a window on the host's desktop that shows the screen with one of the keypads as large as it can. The mouse or
/// a finger is the pen, and F12 the power key. Fails when the host has no desktop.
Result<std::unique_ptr<Display>> OpenWindowDisplay(const std::string& title, std::vector<Keypad> keypads);

}  // namespace plotvista
