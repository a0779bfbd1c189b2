#include "core/text/number_parse.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/angles.h"
#include "base/text.h"

namespace plotvista {
namespace {

std::uint32_t ParseFirstRun(std::string_view field, std::string_view digits) {
  std::uint32_t value = 0;
  bool started = false;
  for (const char c : field) {
    const std::size_t digit = digits.find(ToUpper(c));
    if (digit != std::string_view::npos) {
      value = static_cast<std::uint32_t>(value * digits.size() + digit);
      started = true;
    } else if (started) {
      break;
    }
  }
  return value;
}

}  // namespace

std::string_view TextField(std::string_view text, std::size_t start, std::size_t count) {
  return text.substr(std::min(start, text.size()), count);
}

std::uint32_t ParseDigits(std::string_view field) { return ParseFirstRun(field, "0123456789"); }

std::uint32_t ParseHexDigits(std::string_view field) { return ParseFirstRun(field, "0123456789ABCDEF"); }

float ParseDecimalText(std::string_view text) {
  constexpr std::size_t kMaxDecimals = 9;  // More would overflow, and lie beyond a float's precision.
  const std::size_t point = std::min(text.find('.'), text.size());
  std::string_view decimals = TextField(text, point + 1, kMaxDecimals);
  decimals = decimals.substr(0, std::ranges::find_if_not(decimals, IsDigit) - decimals.begin());

  auto fraction = static_cast<float>(ParseDigits(decimals));
  for (std::size_t i = 0; i < decimals.size(); ++i) fraction *= 0.1f;
  return static_cast<float>(ParseDigits(text.substr(0, point))) + fraction;
}

double ParseLeadingNumber(std::string_view text) {
  text = TrimLeft(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
  return std::isfinite(value) ? value : 0;
}

double RadiansToDegrees360(float radians) { return ToDegrees(WrapToTwoPi(radians)); }

DegreesMinutes RadiansToDegreesMinutes(double radians) {
  const double degrees = std::abs(ToDegrees(radians));
  const double whole = std::trunc(degrees);
  return {static_cast<int>(whole), (degrees - whole) * 60};
}

}  // namespace plotvista
