#pragma once

#include <atomic>

#include "base/singleton.h"

namespace plotvista {

inline constexpr int kNoLastKey = -1;

/// The code of the key pressed last. A long map search clears it, and gives up when it finds one there.
struct LastKey : Singleton<LastKey> {
  std::atomic<int> code = kNoLastKey;
};

inline void SetLastKey(int code) { LastKey::Instance().code = code; }
inline int GetLastKey() { return LastKey::Instance().code; }

}  // namespace plotvista
