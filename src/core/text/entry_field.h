#pragma once

#include <string>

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

  bool operator==(const EntryField&) const = default;
};

}  // namespace plotvista
