#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

// Names of files, waypoints and map members are Windows-1252 and have no case.

namespace plotvista {

/// The capital of a letter, accented ones included; any other character as it is.
char FoldCase(char c);

/// 0 when the texts differ at most in case; else the difference of the first folded characters that differ, as a signed
/// byte. A text ends at its first NUL.
int CompareFolded(std::string_view a, std::string_view b);

/// Orders two name fields of `width` characters without regard to case: -1, 0 or 1. From its end or its first NUL on,
/// a field equals one that is filled up with blanks.
int CompareFoldedN(std::string_view a, std::string_view b, std::size_t width);

/// Whether a file name fits a pattern with "*" (any run) and "?" (any one character), without regard to case. A final
/// ".*" also fits a name that has no extension.
bool MatchesPattern(std::string_view name, std::string_view pattern);

/// The name without trailing dots. Nothing when it could not name an entry of one folder: when it is empty, only dots,
/// too long, or holds a path separator or a control character.
std::optional<std::string_view> CheckFileName(std::string_view name);

}  // namespace plotvista
