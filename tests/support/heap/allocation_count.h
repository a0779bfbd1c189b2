#pragma once

#include <cstddef>

namespace plotvista::test {

/// How often any thread of this program has called `new`. Linking it replaces the program's `new` and `delete`.
std::size_t AllocationCount();
/// Bytes of the largest `new` since the last call.
std::size_t TakeLargestAllocation();

}  // namespace plotvista::test
