// GCC can only call a function at each basic block (trace-pc), which libFuzzer refuses. So the linker diverts those
// calls to this file, which fills the array that libFuzzer reads beside its own counters. It is not instrumented.

#include "fuzz/coverage.h"

#include <algorithm>
#include <cstdint>

namespace plotvista::fuzz {
namespace {

constexpr int kCounterBits = 16;
constexpr std::size_t kCounterCount = 1 << kCounterBits;
constexpr std::uint32_t kGoldenRatio = 0x9E3779B1;

[[gnu::used, gnu::section("__libfuzzer_extra_counters")]] alignas(64) std::uint8_t counters[kCounterCount];
bool everRaised[kCounterCount];
bool countingEdges = false;
std::uint32_t previousBlock = 0;

}  // namespace

void CountEdges() { countingEdges = true; }

std::size_t EdgesSeen() { return std::ranges::count(everRaised, true); }

void Count(std::size_t number) {
  std::uint8_t& counter = counters[number % kCounterCount];
  counter += counter != UINT8_MAX;
  everRaised[number % kCounterCount] = true;
}

extern "C" {

void __wrap___sanitizer_cov_trace_pc() {
  if (!countingEdges) return;
  // Counted from a place in the program, so that it does not matter where that was loaded.
  const auto offset = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(__builtin_return_address(0)) -
                                                 reinterpret_cast<std::uintptr_t>(counters));
  const std::uint32_t block = offset * kGoldenRatio >> (32 - kCounterBits);
  Count(block ^ previousBlock);
  previousBlock = block >> 1;
}

// GCC also reports comparisons of floating-point numbers, for which libFuzzer has no use.
void __sanitizer_cov_trace_cmpf(float, float) {}
void __sanitizer_cov_trace_cmpd(double, double) {}
}

}  // namespace plotvista::fuzz
