#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

// Lenient readers of fixed-width fields: they take what they can and never fail. For a text that must be a number as
// a whole there is `ParseNumber` in base/text.h.

namespace plotvista {

/// The `count` characters from `start`, or as many of them as the text has.
std::string_view TextField(std::string_view text, std::size_t start, std::size_t count = std::string_view::npos);

/// The first run of digits in `field`, without a sign: "N12E" gives 12, letters alone give 0.
std::uint32_t ParseDigits(std::string_view field);
std::uint32_t ParseHexDigits(std::string_view field);

/// Digits with an optional fraction and no sign, in float arithmetic: "12.50", ".5", "7.".
float ParseDecimalText(std::string_view text);

/// The signed decimal number at the start of `text`, after any blanks; 0 when there is none. It takes no exponent,
/// since an "E" after a coordinate means east.
double ParseLeadingNumber(std::string_view text);

/// Degrees within [0, 360).
double RadiansToDegrees360(float radians);

struct DegreesMinutes {
  int degrees = 0;
  double minutes = 0;
};

/// The size of the angle; the caller takes the hemisphere from its sign.
DegreesMinutes RadiansToDegreesMinutes(double radians);

}  // namespace plotvista
