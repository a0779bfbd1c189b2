#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace plotvista {

/// `value` right-aligned in a field of fixed width, with the last decimal rounded half up.
///
/// The pattern is `[%][+][0]W[.D]`. W is the whole width, point and sign included, and D the number of decimals; ":"
/// counts as the digit 10. "+" always writes the sign and "0" fills with zeros, where the sign takes the place of the
/// first digit. Without "0", a number whose digits fill the field loses its sign, so leave room for it.
///
/// The result always has W characters. A number that does not fit begins with "*", followed by its last digits, or
/// by zeros when it is not finite or beyond 32 bits. (3.14159, "10.3") gives "     3.142", (12345, "3") gives "*45".
std::string FormatNumber(double value, std::string_view pattern);

/// By the first pattern in which the rounded value fits.
std::optional<std::string> FormatInFirstFit(double value, std::initializer_list<std::string_view> patterns);

/// `width` digits with leading zeros; "*" and the last `width` - 1 digits when there are more.
std::string FormatFixedWidthInt(std::uint64_t value, int width);

}  // namespace plotvista
