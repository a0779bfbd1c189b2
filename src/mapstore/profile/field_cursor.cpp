#include "mapstore/profile/field_cursor.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace plotvista {
namespace {

std::string_view WithoutPlus(std::string_view token) { return token.substr(token.starts_with('+') ? 1 : 0); }

}  // namespace

void FieldCursor::SkipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size())); }

std::string_view FieldCursor::NextToken() {
  SkipBlanks();
  return CopyUntil(' ');
}

std::string_view FieldCursor::ReadWord() {
  SkipBlanks();
  const std::string_view word = rest_.substr(0, rest_.find(' '));
  rest_.remove_prefix(word.size());
  return word;
}

std::string_view FieldCursor::CopyUntil(char separator, std::size_t longest) {
  const std::string_view field = rest_.substr(0, rest_.find(separator));
  rest_.remove_prefix(std::min(field.size() + 1, rest_.size()));
  return field.substr(0, longest);
}

int FieldCursor::NextInt() {
  const std::string_view token = WithoutPlus(NextToken());
  int value = 0;
  if (std::from_chars(token.data(), token.data() + token.size(), value).ec == std::errc::result_out_of_range) {
    return token.starts_with('-') ? std::numeric_limits<int>::min() : std::numeric_limits<int>::max();
  }
  return value;
}

double FieldCursor::NextDouble() {
  const std::string_view token = WithoutPlus(NextToken());
  double value = 0;
  std::from_chars(token.data(), token.data() + token.size(), value);
  return std::isfinite(value) ? value : 0;
}

}  // namespace plotvista
