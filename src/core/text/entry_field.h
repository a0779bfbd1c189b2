#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace plotvista {

/// What a text field starts with, and for each of its characters a letter that says what may be typed there:
///
///     n  a digit            h, i, j, f, k, g, l, m  a digit up to 1, 2, 3, 4, 5, 6, 7, 8
///     o  a hex digit        b  a digit, "-" or "."
///     a  a capital, blank, "'", "-" or "."          c  those or a digit
///     s  fixed              t  toggles: N and S, E and W, "+" and "-"
///     u  "AM" or "PM", two characters as one        MMM  a month's name
struct EntryField {
  std::string text;
  std::string entryMask;
  bool mayBeNegative = false;  ///< For a number without a sign of its own: "-" may take the place of its first digit

  /// Whether the user has only stepped through the field: an edit turns leading zeros into blanks and back.
  bool IsUnchangedIn(std::string_view typed) const {
    const auto zeroForBlank = [](char c) { return c == ' ' ? '0' : c; };
    return std::ranges::equal(text, typed, {}, zeroForBlank, zeroForBlank);
  }

  bool operator==(const EntryField&) const = default;
};

}  // namespace plotvista
