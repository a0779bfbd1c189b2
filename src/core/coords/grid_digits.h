#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/geodesy/projections/projection.h"

// The numbers of a grid reference. A coordinate is rounded to the millimetre once, and all its letters and digits are
// taken from that, so that they agree on the edge of a square.

namespace plotvista {

using Millimetres = std::int64_t;

inline constexpr int kSquareMetres = 100000;  ///< The side of a lettered square
inline constexpr Millimetres kSquareMillimetres = Millimetres{1000} * kSquareMetres;

/// A value far beyond any grid stays far beyond it.
Millimetres ToMillimetres(double metres);

/// A coordinate with `digits` digits of whole metres: at precision 0 three decimals follow, at precision n the last n
/// digits are left out.
struct GridDigits {
  int digits;
  int precision;

  /// The worth of the last whole digit.
  int StepMetres() const;
  /// Truncates. `value` is not negative.
  std::string Format(Millimetres value) const;
  /// Metres, from the start of `text`.
  double Parse(std::string_view text) const;
  std::string Mask() const;
};

/// The place within a lettered square: its easting, a blank and its northing.
struct SquareDigits {
  explicit SquareDigits(int precision) : each{5, precision} {}

  std::string Format(Millimetres easting, Millimetres northing) const;
  GridPoint Parse(std::string_view text) const;
  std::string Mask() const;

  GridDigits each;
};

}  // namespace plotvista
