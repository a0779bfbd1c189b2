#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "platform/display/events.h"
#include "platform/display/surface.h"

namespace plotvista {

/// The clickable keys at one side of the screen. All places have their origin at the screen's top left corner.
struct Keypad {
  struct Button {
    Rect area;
    KeyStroke stroke;
  };

  Rect area;
  Surface picture;         ///< of that area
  Surface pressedPicture;  ///< the same with every key held down
  std::vector<Button> buttons;

  /// The screen with the keypad at its side.
  Rect Face() const { return kScreenRect.Union(area); }
};

/// How a window shows the screen with one of several keypads: with that which leaves the screen largest, enlarged until
/// the window is full one way, and in the middle of it.
class WindowLayout {
 public:
  WindowLayout(std::span<const Keypad> keypads, int windowWidth, int windowHeight);

  const Keypad& Keys() const { return *keypad_; }
  /// Where the enlarged face lies in the window.
  Rect Place() const { return place_; }
  /// The pixel of the face that is seen at `point` of the window; beside the face, one that it would have there.
  Point PixelAt(Point point) const;

  /// Calls `show` for each row of the enlarged `face`, from top to bottom, with its pixels as 0xRRGGBB. A whole
  /// enlargement is sharp. Any other mixes the colours only where the edge of a pixel falls between the window's.
  void Enlarge(const Surface& face, const std::function<void(std::span<const std::uint32_t>)>& show) const;

 private:
  const Keypad* keypad_ = nullptr;
  Rect place_;
};

/// The size of a new window on a desktop with that much room.
struct FirstWindow {
  int width;
  int height;
  bool fillsDesktop;

  bool operator==(const FirstWindow&) const = default;
};
FirstWindow PlanFirstWindow(std::span<const Keypad> keypads, int desktopWidth, int desktopHeight);

}  // namespace plotvista
