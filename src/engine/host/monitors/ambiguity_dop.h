#pragma once

#include <atomic>
#include <bit>
#include <cstdint>

namespace plotvista::engine {

/// How well the satellites' geometry serves ambiguity fixing, for the survey screen. The engine does not rate the
/// geometry, so no bit is ever set. Any thread may use it.
class AmbiguityDopStatus {
 public:
  /// The bits 8, 4, 2 and 1 stand for 100, 75, 50 and 25 per cent, and the highest counts.
  std::uint8_t GetAmbiguityDopBits() const { return bits_; }

  /// A recording has started, and is to be rated by itself.
  void UpdateAmbiguityDopStatus() { reinitialise_ = true; }
  bool IsReinitialisationDue() const { return reinitialise_; }

 private:
  std::atomic<std::uint8_t> bits_ = 0;
  std::atomic<bool> reinitialise_ = false;
};

constexpr int AmbiguityDopPercent(std::uint8_t bits) { return 25 * std::bit_width(bits & 0xFU); }

}  // namespace plotvista::engine
