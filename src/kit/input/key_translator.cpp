#include "kit/input/key_translator.h"

#include <string_view>
#include <utility>

namespace plotvista {
namespace {

constexpr std::pair<VirtualKey, Key> kEditingKeys[] = {
    {VirtualKey::Backspace, Key::Backspace}, {VirtualKey::Enter, Key::Enter},       {VirtualKey::Escape, Key::Escape},
    {VirtualKey::PageUp, Key::PageUp},       {VirtualKey::PageDown, Key::PageDown}, {VirtualKey::End, Key::End},
    {VirtualKey::Home, Key::Home},           {VirtualKey::Left, Key::Left},         {VirtualKey::Up, Key::Up},
    {VirtualKey::Right, Key::Right},         {VirtualKey::Down, Key::Down},         {VirtualKey::Insert, Key::Insert},
    {VirtualKey::Delete, Key::Delete},
};

struct FunctionKey {
  Key key;
  KeyStroke stroke;
  std::string_view characters;
};

constexpr FunctionKey kFunctionKeys[] = {
    {Key::ZoomIn, {VirtualKey::KeypadAdd}, "wZ+"},        {Key::ZoomOut, {VirtualKey::KeypadSubtract}, "dz-"},
    {Key::NextPage, {VirtualKey::KeypadMultiply}, "nt*"}, {Key::Survey, {VirtualKey::KeypadDivide}, "g/"},
    {Key::Menu, {VirtualKey::Digit3, '#'}, "m"},          {Key::Mark, {VirtualKey::Other, 'M'}, "M"},
};

Key LookUp(VirtualKey physical, bool inputPanelShown) {
  for (const auto& [code, key] : kEditingKeys) {
    if (code == physical) return key;
  }
  for (const FunctionKey& function : kFunctionKeys) {
    if (function.stroke.key == physical && function.stroke.character == 0 && !inputPanelShown) return function.key;
  }
  return Key::None;
}

}  // namespace

Key KeyTranslator::Translate(const DisplayEvent& event, bool inputPanelShown) {
  switch (event.kind) {
    case DisplayEvent::Kind::KeyDown: ++repeatCount_; return TranslateVirtualKey(event.key, true, inputPanelShown);
    case DisplayEvent::Kind::KeyUp:
      repeatCount_ = 0;
      TranslateVirtualKey(event.key, false, inputPanelShown);
      return Key::None;
    case DisplayEvent::Kind::Character: return RemapHardwareKey(event.character, inputPanelShown);
    default: return Key::None;
  }
}

Key KeyTranslator::TranslateVirtualKey(VirtualKey key, bool down, bool inputPanelShown) {
  if (key == VirtualKey::Shift) shiftState_ = down;
  hashFromKey3_ = key == VirtualKey::Digit3;
  const Key tab = shiftState_ ? Key::Up : Key::Down;
  const Key translated = key == VirtualKey::Tab ? tab : LookUp(key, inputPanelShown);
  translatedKeyDown_ = down && translated != Key::None;
  return translated;
}

Key KeyTranslator::RemapHardwareKey(char character, bool inputPanelShown) const {
  if (translatedKeyDown_) return Key::None;
  if (inputPanelShown) return character == '#' && hashFromKey3_ ? Key::None : CharacterKey(character);
  if (character == '#') return hashFromKey3_ ? Key::Menu : Key::None;
  for (const FunctionKey& function : kFunctionKeys) {
    if (function.characters.find(character) != std::string_view::npos) return function.key;
  }
  return CharacterKey(character);
}

KeyStroke StrokeFor(Key key) {
  for (const auto& [code, editingKey] : kEditingKeys) {
    if (editingKey == key) return {code};
  }
  for (const FunctionKey& function : kFunctionKeys) {
    if (function.key == key) return function.stroke;
  }
  return {VirtualKey::Other, static_cast<char>(key)};
}

}  // namespace plotvista
