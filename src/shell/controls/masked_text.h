#pragma once

#include <string>
#include <vector>

#include "core/text/entry_field.h"

namespace plotvista {

/// A text of fixed format under edit (see EntryField for the mask's letters). The cursor is on one unit: a character,
/// "AM" or "PM", or a month. A position beyond the mask, or with any other letter in it, is a separator.
class MaskedText {
 public:
  static constexpr std::size_t kLongest = 34;

  struct Unit {
    int start = 0;
    int length = 0;
    char mask = 's';
  };

  /// A longer text is cut. The cursor starts on the first unit.
  explicit MaskedText(const EntryField& entry);

  const std::string& Text() const { return text_; }
  /// Of length 0 in a text without units.
  Unit Cursor() const { return units_.empty() ? Unit() : units_[cursor_]; }
  /// To the unit at or after `position`, else to the last.
  void SetCursor(int position);
  /// By so many units, and not beyond the ends.
  void MoveCursor(int steps);

  /// Steps the unit under the cursor through what its mask allows: up (1) or down (-1), round and round.
  void Cycle(int direction);
  /// Writes a character that the mask allows at the cursor, and moves on. False for any other.
  bool Type(char character);

  /// A number is edited with its leading zeros, and shown without them.
  void ShowLeadingZeros();
  void HideLeadingZeros();

 private:
  bool IsDigitPosition(std::size_t position) const;

  std::string text_;
  std::string mask_;
  std::vector<Unit> units_;
  int cursor_ = 0;
};

}  // namespace plotvista
