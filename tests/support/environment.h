#pragma once

#include <cstdlib>

// The seeded runs are short by default; by hand they can be made longer, or different.

namespace plotvista::test {

inline int FromEnvironment(const char* name, int otherwise) {
  const char* const value = std::getenv(name);
  return value ? std::atoi(value) : otherwise;
}

inline int RandomSeed() { return FromEnvironment("PLOTVISTA_RANDOM_SEED", 1); }

}  // namespace plotvista::test
