#pragma once

#include "kit/input/key.h"

namespace plotvista {

/// Turns the physical keys and their characters into Keys. The function keys also go by letters, except while the
/// input panel is shown: then the user is typing.
class KeyTranslator {
 public:
  /// Key::None for an event that gives no key.
  Key Translate(const DisplayEvent& event, bool inputPanelShown);

  /// Key-downs since the last key-up: 0 at rest, and growing while a key is held.
  int KeyRepeatCount() const { return repeatCount_; }

 private:
  Key TranslateVirtualKey(VirtualKey key, bool down, bool inputPanelShown);
  Key RemapHardwareKey(char character, bool inputPanelShown) const;

  int repeatCount_ = 0;
  bool shiftState_ = false;
  bool translatedKeyDown_ = false;  ///< the character that follows is the same key again
  bool hashFromKey3_ = false;
};

/// The stroke on the handheld that gives `key`.
KeyStroke StrokeFor(Key key);

}  // namespace plotvista
