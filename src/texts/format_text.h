#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace plotvista {

/// A value for one conversion of a pattern. It only views a text, so it lives no longer than the call it is made for.
class FormatArgument {
 public:
  using Value = std::variant<std::int64_t, double, std::string_view>;

  FormatArgument(std::integral auto number) : value_(static_cast<std::int64_t>(number)) {}
  FormatArgument(std::floating_point auto number) : value_(static_cast<double>(number)) {}
  FormatArgument(const std::convertible_to<std::string_view> auto& text) : value_(std::string_view(text)) {}

  const Value& Get() const { return value_; }

 private:
  Value value_;
};

/// printf for a pattern that may come from outside. It knows c, d, f, s, u, x and X with the flags "-", "+" and "0", a
/// width and a precision (either may be "*"); "0" pads texts too. Any other "%" stands for itself, and a conversion
/// whose argument is missing, or is a text where a number is due or the reverse, gives "?".
std::string FormatPattern(std::string_view pattern, std::initializer_list<FormatArgument> arguments);

/// The conversions of a pattern that take arguments, in order: {"%s", "%02d"}.
std::vector<std::string_view> ListConversions(std::string_view pattern);

}  // namespace plotvista
