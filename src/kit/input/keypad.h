#pragma once

#include "platform/display/window_display.h"

namespace plotvista {

/// The handheld's keys for OpenWindowDisplay, below and beside the screen, each labelled with its shortcut on the
/// host's keyboard.
std::vector<Keypad> MakeKeypads();

}  // namespace plotvista
