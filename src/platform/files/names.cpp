#include "platform/files/names.h"

#include <algorithm>
#include <cstdint>

#include "base/text.h"

namespace plotvista {
namespace {

constexpr std::size_t kLongestFileName = 255;

std::string_view UpToNul(std::string_view text) { return text.substr(0, text.find('\0')); }

std::uint8_t FoldedAt(std::string_view text, std::size_t index) {
  return index < text.size() ? static_cast<std::uint8_t>(FoldCase(text[index])) : 0;
}

bool MatchesWildcards(std::string_view name, std::string_view pattern) {
  std::size_t n = 0;
  std::size_t p = 0;
  std::optional<std::size_t> afterStar;
  std::size_t starEnd = 0;  // Where in the name the run of the last "*" ends.
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      afterStar = ++p;
      starEnd = n;
    } else if (p < pattern.size() && (pattern[p] == '?' || FoldCase(pattern[p]) == FoldCase(name[n]))) {
      ++p;
      ++n;
    } else if (afterStar) {
      p = *afterStar;
      n = ++starEnd;
    } else {
      return false;
    }
  }
  return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

}  // namespace

char FoldCase(char c) {
  switch (c) {
    case '\x9A': return '\x8A';  // s with caron
    case '\x9C': return '\x8C';  // ligature oe
    case '\xFF': return '\x9F';  // y with diaeresis
    case '\xF0':                 // eth
    case '\xF7': return c;       // division sign
    default: break;
  }
  constexpr std::uint8_t kFirstAccentedSmallLetter = 0xE0;
  const auto code = static_cast<std::uint8_t>(c);
  return code >= kFirstAccentedSmallLetter ? static_cast<char>(code - ('a' - 'A')) : ToUpper(c);
}

int CompareFolded(std::string_view a, std::string_view b) {
  for (std::size_t i = 0;; ++i) {
    const int difference = FoldedAt(a, i) - FoldedAt(b, i);
    if (difference != 0 || FoldedAt(a, i) == 0) return static_cast<std::int8_t>(difference);
  }
}

int CompareFoldedN(std::string_view a, std::string_view b, std::size_t width) {
  a = UpToNul(a);
  b = UpToNul(b);
  for (std::size_t i = 0; i < std::min(width, std::max(a.size(), b.size())); ++i) {
    const std::uint8_t left = FoldedAt(a, i);
    const std::uint8_t right = FoldedAt(b, i);
    const bool bothBlank = (left == 0 || left == ' ') && (right == 0 || right == ' ');
    if (left != right && !bothBlank) return left < right ? -1 : 1;
  }
  return 0;
}

bool MatchesPattern(std::string_view name, std::string_view pattern) {
  if (MatchesWildcards(name, pattern)) return true;
  return pattern.ends_with(".*") && MatchesWildcards(name, pattern.substr(0, pattern.size() - 2));
}

std::optional<std::string_view> CheckFileName(std::string_view name) {
  while (name.ends_with('.')) name.remove_suffix(1);
  const auto forbidden = [](char c) { return c == '/' || c == '\\' || static_cast<std::uint8_t>(c) < ' '; };
  if (name.empty() || name.size() > kLongestFileName || std::ranges::any_of(name, forbidden)) return std::nullopt;
  return name;
}

}  // namespace plotvista
