#pragma once

#include <cstdint>

namespace plotvista::engine {

/// How long the filter may go without a solution. It starts as expired.
class DeadReckTimer {
 public:
  static constexpr std::uint32_t kLimitMs = 10000;

  void Restart() { elapsedMs_ = 0; }
  void Advance(std::uint32_t ms) {
    if (!Expired()) elapsedMs_ += ms;
  }
  bool Expired() const { return elapsedMs_ > kLimitMs; }

 private:
  std::uint32_t elapsedMs_ = kLimitMs + 1;
};

}  // namespace plotvista::engine
