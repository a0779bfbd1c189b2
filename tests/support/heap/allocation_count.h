#pragma once

#include <cstddef>

namespace plotvista::test {

/// How often any thread of this program has called `new`. Linking it replaces the program's `new` and `delete`.
std::size_t AllocationCount();

}  // namespace plotvista::test
