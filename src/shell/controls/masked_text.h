#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/text/entry_field.h"

namespace plotvista {

/// A text of fixed format under edit (see EntryField for the mask's letters). The cursor is on one unit: a character,
/// "AM" or "PM", or a month. A position beyond the mask, or with any other letter in it, is a separator.
///
/// A number that is typed before the cursor has been moved replaces the old one, as on a calculator: "1.8" over
/// "02.345" gives "01.800", and "9" over an angle 9 degrees and no minutes. Once the cursor has been moved, typing
/// overwrites character by character.
class MaskedText {
 public:
  static constexpr std::size_t kLongest = 34;

  struct Unit {
    int start = 0;
    int length = 0;
    char mask = 's';
  };

  struct Range {
    int start;
    int end;
  };

  /// A longer text is cut. The cursor starts on the first unit.
  explicit MaskedText(const EntryField& entry);

  const std::string& Text() const { return now_.text; }
  /// Of length 0 in a text without units.
  Unit Cursor() const { return units_.empty() ? Unit() : units_[now_.cursor]; }
  /// What a digit replaces. Empty where it only adds to a number, and at the end.
  Range Mark() const;
  /// To the unit at or after `position`, else to the last.
  void SetCursor(int position);
  /// By so many units, and not beyond the ends.
  void MoveCursor(int steps);

  /// Steps the unit under the cursor through what its mask allows: up (1) or down (-1), round and round.
  void Cycle(int direction);
  void Type(char character);
  /// Takes back the character typed last; without one the cursor moves back. On the first unit nothing happens, and a
  /// number typed next still replaces the old one.
  void Erase();
  bool HasTyped() const { return hasTyped_ || !typed_.empty(); }
  /// False while the text is not what has been typed, because some of that did not fit.
  bool IsAsTyped() const { return now_.fits && !now_.unfinished; }

  /// A number is edited with its leading zeros, and shown without them.
  void ShowLeadingZeros();
  void HideLeadingZeros();

 private:
  struct State {
    std::string text;
    int cursor = 0;
    int typedCharacters = 0;  ///< Of the whole number or the month under the cursor
    bool signChosen = false;  ///< By stepping it
    bool inPlace = false;     ///< The cursor has been moved
    bool atEnd = false;       ///< The last unit has been typed
    bool markTyped = false;   ///< The point or other separator before the digits under the cursor
    bool unfinished = false;  ///< Digits went on beyond a mark that was not typed, and do not fill the next place yet
    bool fits = true;
  };

  /// Digits side by side.
  struct Digits {
    int start;
    int length;
    bool areDecimals;

    int End() const { return start + length; }
  };

  bool EndsInHemisphere() const;
  bool IsDigitPosition(std::size_t position) const;
  bool IsSeparator(std::size_t position, char character) const;
  bool Allows(int position, char digit) const;
  Digits DigitsAround(int position) const;
  /// Of a number that begins the text, or follows a fixed letter and may be negative; -1 without one.
  int LeadingNumber() const;

  void EditByHand();
  void GoOn();
  void GoTo(int position);
  /// Behind what follows within it: decimals, or minutes and seconds.
  int EndOfNumber(int start) const;
  void ClearNumber(int start);
  void Retype();
  std::string WithoutFixedStart(std::string_view text) const;
  std::string WithHemisphereBehind(std::string_view text) const;
  void TakeAll(std::string_view typed);
  bool Take(char character);
  bool TakeDigit(char digit);
  bool TakeSign(char sign);
  bool TakeBesideDigits(char character);
  bool TakeBehindNumbers(char character, int position);
  bool TakeOnToggle(char character);
  bool TakeHalfOfDay(char character);
  bool TakeInMonth(char character);

  std::string mask_;
  std::vector<Unit> units_;
  bool mayBeNegative_;
  State now_;
  State beforeTyping_;
  std::string typed_;      ///< Since then
  bool hasTyped_ = false;  ///< Before then
};

}  // namespace plotvista
