#include "wire/text_scanner.h"

#include <cmath>

#include "base/text.h"

namespace plotvista {

char TextScanner::ReadCharacter() {
  if (rest_.empty()) return '\0';
  const char character = rest_.front();
  rest_.remove_prefix(1);
  return character;
}

bool TextScanner::Accept(char character) {
  if (!rest_.starts_with(character)) return false;
  rest_.remove_prefix(1);
  return true;
}

void TextScanner::NextField() {
  const std::size_t comma = rest_.find(',');
  rest_.remove_prefix(comma == std::string_view::npos ? rest_.size() : comma + 1);
}

int TextScanner::ReadDecimalDigits(int count) {
  int value = 0;
  for (; count > 0 && !rest_.empty() && IsDigit(rest_.front()); --count) value = 10 * value + (ReadCharacter() - '0');
  return value;
}

std::uint32_t TextScanner::ReadHexDigits(int count) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::uint32_t value = 0;
  for (; count > 0 && rest_.find_first_of(kDigits) == 0; --count) {
    value = 16 * value + static_cast<std::uint32_t>(kDigits.find(ReadCharacter()));
  }
  return value;
}

double TextScanner::ReadFraction(int count) {
  if (!Accept('.')) return 0;
  const std::size_t before = rest_.size();
  const int digits = ReadDecimalDigits(count);
  return digits / std::pow(10.0, before - rest_.size());
}

double TextScanner::ReadFixedNumber(int wholeDigits, int fractionDigits) {
  const int whole = ReadDecimalDigits(wholeDigits);
  return whole + ReadFraction(fractionDigits);
}

double TextScanner::ReadSign(char negative, char positive) {
  if (Accept(negative)) return -1;
  Accept(positive);
  return 1;
}

double TextScanner::ReadSignedNumber(int wholeDigits, int fractionDigits) {
  const double sign = ReadSign('-', '+');
  return sign * ReadFixedNumber(wholeDigits, fractionDigits);
}

double TextScanner::ReadTimeOfDay() {
  const int hours = ReadDecimalDigits(2);
  const int minutes = ReadDecimalDigits(2);
  return (hours * 60 + minutes) * 60 + ReadFixedNumber(2, 2);
}

double TextScanner::ReadAngle(int degreeDigits, char negative, char positive) {
  const int degrees = ReadDecimalDigits(degreeDigits);
  const double angle = degrees + ReadFixedNumber(2, 6) / 60;
  return Accept(',') ? angle * ReadSign(negative, positive) : angle;
}

}  // namespace plotvista
