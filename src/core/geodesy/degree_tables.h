#pragma once

// Sines and cosines of whole degrees by table, for dials and for code that runs on every track point.

namespace plotvista {

template <typename Number>
struct SinCos {
  Number sine{};
  Number cosine{};

  bool operator==(const SinCos&) const = default;
};

/// Of the whole degree nearest to `radians`; halves round away from zero.
SinCos<double> SinCosByDegree(double radians);

/// The value of 1.0 in the results of `SinCosOfDegree`.
inline constexpr int kFixedPointOne = 65536;

/// Times `kFixedPointOne`, truncated. Any number of degrees is allowed.
SinCos<int> SinCosOfDegree(int degrees);

}  // namespace plotvista
