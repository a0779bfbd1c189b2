#pragma once

#include <optional>

#include "platform/display/events.h"

namespace plotvista {

/// A key as the screens see it. The values from 32 to 255 are the printable characters of Windows-1252.
enum class Key {
  None = 0,
  ZoomIn = 2,
  ZoomOut = 3,
  NextPage = 5,
  Left = 6,
  Right = 7,
  Menu = 8,
  Survey = 9,  ///< opens the survey settings or the logging screen
  Up = 10,
  Down = 11,
  Power = 12,
  Enter = 13,
  Mark = 17,
  Escape = 27,
  Delete = 300,
  Insert = 301,
  Home = 302,
  End = 303,
  PageUp = 304,
  PageDown = 305,
  Backspace = 306,
};

constexpr Key CharacterKey(char character) { return static_cast<Key>(static_cast<unsigned char>(character)); }

/// The character that a key types, if it does.
constexpr std::optional<char> TypedCharacter(Key key) {
  constexpr int kAsciiDelete = 127;
  const int code = static_cast<int>(key);
  if (code < ' ' || code > 255 || code == kAsciiDelete) return std::nullopt;
  return static_cast<char>(code);
}

/// The keys that lead to another screen from wherever the user is.
constexpr bool IsFunctionKey(Key key) {
  return key == Key::NextPage || key == Key::Menu || key == Key::Survey || key == Key::Mark;
}

}  // namespace plotvista
