#pragma once

#include <chrono>
#include <vector>

#include "platform/display/geometry.h"

namespace plotvista {

/// The handheld's codes for its physical keys.
enum class VirtualKey {
  Other = 0,  ///< a key that only types a character
  Backspace = 8,
  Tab = 9,
  Enter = 13,
  Shift = 16,
  Escape = 27,
  PageUp = 33,
  PageDown = 34,
  End = 35,
  Home = 36,
  Left = 37,
  Up = 38,
  Right = 39,
  Down = 40,
  Insert = 45,
  Delete = 46,
  Digit3 = 51,
  KeypadMultiply = 106,
  KeypadAdd = 107,
  KeypadSubtract = 109,
  KeypadDivide = 111,
};

inline constexpr std::chrono::milliseconds kTickPeriod{50};

/// What a display reports. A key gives KeyDown, its Character if it has one, then KeyUp; while it is held, KeyDown and
/// Character repeat.
struct DisplayEvent {
  enum class Kind {
    Wake,  ///< Display::Wake was called
    Tick,  ///< once in every kTickPeriod; ticks missed while the program was busy are not made up
    KeyDown,
    Character,
    KeyUp,
    PenDown,
    PenMove,  ///< while it is down
    PenUp,
    PenTakenAway,  ///< in place of PenUp: another finger is the pen from now on, or this one has only rested
    Close,         ///< the user closed the window, or the desktop has gone
  };

  Kind kind = Kind::Wake;
  VirtualKey key = VirtualKey::Other;
  char character = 0;  ///< Windows-1252
  Point point;
  /// Since the pen last went down or up, or a key last went down. Enter has it only when it is tapped again on a
  /// keypad, as people who type go on with it at once. Ticks that were missed do not count: who taps while the program
  /// is busy has not seen yet what the last tap did.
  std::chrono::milliseconds pause = std::chrono::hours(1);
};

/// A physical key and the character it types, if any.
struct KeyStroke {
  VirtualKey key = VirtualKey::Other;
  char character = 0;

  std::vector<DisplayEvent> Press() const {
    std::vector<DisplayEvent> events{{.kind = DisplayEvent::Kind::KeyDown, .key = key}};
    if (character != 0) events.push_back({.kind = DisplayEvent::Kind::Character, .character = character});
    return events;
  }
  DisplayEvent Release() const { return {.kind = DisplayEvent::Kind::KeyUp, .key = key}; }

  bool operator==(const KeyStroke&) const = default;
};

/// The character that the power key types.
inline constexpr char kPowerCharacter = 12;

}  // namespace plotvista
