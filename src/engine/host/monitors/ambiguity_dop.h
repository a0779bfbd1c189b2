#pragma once

#include <cstdint>

namespace plotvista::engine {

/// How well the satellites' geometry serves ambiguity fixing, for the survey screen: the bits 8, 4, 2 and 1 stand for
/// 100, 75, 50 and 25 per cent, and the highest counts. The engine does not rate the geometry, so none is ever set.
constexpr std::uint8_t GetAmbiguityDopBits() { return 0; }

}  // namespace plotvista::engine
