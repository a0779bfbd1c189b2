#include "core/text/number_format.h"

#include <algorithm>
#include <cmath>

namespace plotvista {
namespace {

constexpr char kOverflowMark = '*';

struct Pattern {
  bool alwaysSigned = false;
  bool zeroFilled = false;
  bool hasPoint = false;
  int width = 0;
  int decimals = 0;

  int IntegerWidth() const { return width - decimals - (hasPoint ? 1 : 0); }
};

Pattern ParsePattern(std::string_view text) {
  const auto take = [&](char c) {
    const bool found = text.starts_with(c);
    if (found) text.remove_prefix(1);
    return found;
  };
  Pattern pattern;
  take('%');
  pattern.alwaysSigned = take('+');
  pattern.zeroFilled = take('0');
  for (const char c : text) {
    if (c == '.') {
      pattern.hasPoint = true;
    } else {
      int& number = pattern.hasPoint ? pattern.decimals : pattern.width;
      number = 10 * number + (c - '0');
    }
  }
  return pattern;
}

std::string Digits(double magnitude, const Pattern& pattern) {
  auto whole = static_cast<std::uint64_t>(magnitude);
  const double scale = std::pow(10.0, pattern.decimals);
  double fraction = std::floor(scale * (magnitude - whole) + 0.5);
  if (fraction == scale) {
    ++whole;
    fraction = 0;
  }
  std::string text = FormatFixedWidthInt(whole, pattern.IntegerWidth());
  if (pattern.hasPoint) text += '.' + FormatFixedWidthInt(static_cast<std::uint64_t>(fraction), pattern.decimals);
  return text;
}

void PlaceSign(std::string& text, bool negative, const Pattern& pattern) {
  const char sign = negative ? '-' : '+';
  const bool wanted = negative || pattern.alwaysSigned;
  if (pattern.zeroFilled) {
    if (wanted) text[0] = sign;
    return;
  }
  const std::size_t blanks = std::min<std::size_t>(text.find_first_not_of('0'), pattern.IntegerWidth() - 1);
  std::fill_n(text.begin(), blanks, ' ');
  const bool bareZero = !pattern.hasPoint && text[blanks] == '0';
  if (wanted && blanks > 0 && !bareZero) text[blanks - 1] = sign;
}

}  // namespace

std::string FormatNumber(double value, std::string_view patternText) {
  const Pattern pattern = ParsePattern(patternText);
  if (pattern.IntegerWidth() < 1) return std::string(std::max(pattern.width, 0), kOverflowMark);

  const bool representable = std::abs(value) <= INT32_MAX;
  std::string text = Digits(representable ? std::abs(value) : 0, pattern);
  if (!representable) text[0] = kOverflowMark;
  if (text[0] != kOverflowMark) PlaceSign(text, value < 0, pattern);
  return text;
}

std::optional<std::string> FormatInFirstFit(double value, std::initializer_list<std::string_view> patterns) {
  for (const std::string_view pattern : patterns) {
    std::string text = FormatNumber(value, pattern);
    if (!text.starts_with(kOverflowMark)) return text;
  }
  return std::nullopt;
}

std::string FormatFixedWidthInt(std::uint64_t value, int width) {
  std::string text(std::max(width, 0), '0');
  for (auto digit = text.rbegin(); digit != text.rend(); ++digit, value /= 10) {
    *digit = static_cast<char>('0' + value % 10);
  }
  if (value != 0 && !text.empty()) text[0] = kOverflowMark;
  return text;
}

}  // namespace plotvista
