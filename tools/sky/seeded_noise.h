#pragma once

#include <cmath>
#include <cstdint>
#include <initializer_list>

#include "base/angles.h"

namespace plotvista::sky {

/// Random numbers that depend on nothing but their keys (a seed, a satellite, a time), so that a simulated epoch is
/// the same whichever epochs were asked for before it. The generator is SplitMix64 (Steele, Lea and Flood, 2014).
class SeededNoise {
 public:
  SeededNoise(std::initializer_list<std::int64_t> keys) {
    for (const std::int64_t key : keys) state_ = Next() ^ static_cast<std::uint64_t>(key);
  }

  /// Within [low, high).
  double Uniform(double low, double high) { return low + (high - low) * 0x1p-53 * static_cast<double>(Next() >> 11); }
  double Within(double limit) { return Uniform(-limit, limit); }

  double Gaussian(double sigma) {
    const double radius = std::sqrt(-2 * std::log(1 - Uniform(0, 1)));
    return sigma * radius * std::cos(Within(kPi));
  }

 private:
  std::uint64_t Next() {
    std::uint64_t z = state_ += 0x9E3779B97F4A7C15;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    return z ^ z >> 31;
  }

  std::uint64_t state_ = 0;
};

}  // namespace plotvista::sky
