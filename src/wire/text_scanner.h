#pragma once

#include <cstdint>
#include <string_view>

namespace plotvista {

/// Reads the numbers of a receiver's text message one after the other. It is lenient, as empty fields are common:
/// each reader takes what it can, gives 0 for nothing, and never passes the end of the text.
class TextScanner {
 public:
  explicit TextScanner(std::string_view text) : rest_(text) {}

  /// The next character, which is consumed; NUL at the end.
  char ReadCharacter();
  /// Moves behind the next ",", or to the end when there is none.
  void NextField();

  /// Up to `count` digits; `count` is at most 9.
  int ReadDecimalDigits(int count);
  /// Up to `count` digits and upper-case letters; `count` is at most 8.
  std::uint32_t ReadHexDigits(int count);
  /// "." and up to `count` digits.
  double ReadFraction(int count);
  double ReadFixedNumber(int wholeDigits, int fractionDigits);
  /// -1 for `negative`, else +1; any character but these two stays unread.
  double ReadSign(char negative, char positive);
  double ReadSignedNumber(int wholeDigits, int fractionDigits);

  /// "hhmmss.ss" as seconds of the day.
  double ReadTimeOfDay();
  /// "ddmm.mmmmmm,N" as degrees north.
  double ReadLatitude() { return ReadAngle(2, 'S', 'N'); }
  /// "dddmm.mmmmmm,E" as degrees east.
  double ReadLongitude() { return ReadAngle(3, 'W', 'E'); }

  std::string_view Rest() const { return rest_; }

 private:
  bool Accept(char character);
  double ReadAngle(int degreeDigits, char negative, char positive);

  std::string_view rest_;
};

}  // namespace plotvista
