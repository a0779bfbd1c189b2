#pragma once

#include "platform/display/window_display.h"

namespace plotvista {

/// The handheld's keys for OpenWindowDisplay, each labelled with its shortcut on the host's keyboard.
Keypad MakeKeypad();

}  // namespace plotvista
