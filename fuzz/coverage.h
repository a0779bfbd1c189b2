#pragma once

#include <cstddef>

// What libFuzzer is told about an input. It keeps those that raise a counter further than any before.

namespace plotvista::fuzz {

/// From now on, each step from one basic block to the next raises a counter.
void CountEdges();

/// How many counters any input has raised. Edges that share a counter count once.
std::size_t EdgesSeen();

/// Raises the counter of that number.
void Count(std::size_t number);

}  // namespace plotvista::fuzz
