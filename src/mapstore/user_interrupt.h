#pragma once

#include "platform/last_key.h"

namespace plotvista {

/// Whether a long map search should give up: a key was pressed since the last key was cleared. Enter does not count,
/// as it is the key that starts a search.
inline bool UserInterruptPending() {
  constexpr int kEnterKeyCode = 13;
  const int key = GetLastKey();
  return key != kNoLastKey && key != kEnterKeyCode;
}

}  // namespace plotvista
