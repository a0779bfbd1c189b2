#pragma once

#include <atomic>

namespace plotvista::test {

/// The output that every terminal of this program has in its queue and never sends, as on a line that stands still. A
/// pseudo-terminal by itself never says that it has any. As with a real device, closing and `TCSADRAIN` wait for it,
/// and there is no room for more until it has left.
inline std::atomic<int> uartQueue = 0;

/// Whether every terminal fails to take line settings, as some USB adapters do for a moment.
inline std::atomic<bool> uartRefusesSettings = false;

}  // namespace plotvista::test
