#include "core/values/signal_level.h"

#include <algorithm>
#include <iterator>

namespace plotvista {

int SignalLevelIndex(int signal, bool shifted) {
  constexpr int kSignalLevelTable[] = {4, 5, 7, 8, 10, 12, 13, 18, 22, 28, 34, 43, 53, 64, 81, 102, 128, 161, 202};
  const auto reached =
      static_cast<int>(std::ranges::upper_bound(kSignalLevelTable, signal) - std::begin(kSignalLevelTable));
  return (reached == 0 ? 0 : reached + 1) + (shifted ? 2 : 0);
}

}  // namespace plotvista
