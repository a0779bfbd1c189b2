#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "platform/display/display.h"

namespace plotvista {

/// The clickable keys below the screen.
struct Keypad {
  struct Button {
    Rect area;  ///< within the pictures
    KeyStroke stroke;
  };

  Surface picture;         ///< as wide as the screen
  Surface pressedPicture;  ///< the same with every key held down
  std::vector<Button> buttons;
};

/// Opens a window on the host's desktop that shows the screen above the keypad, both enlarged by the greatest whole
/// number that fits. The mouse is the pen, and F12 the power key. Fails when the host has no desktop.
Result<std::unique_ptr<Display>> OpenWindowDisplay(const std::string& title, Keypad keypad);

}  // namespace plotvista
