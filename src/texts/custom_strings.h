#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace plotvista {

/// In the internal memory.
inline constexpr std::string_view kCustomStringsFileName = "CustomStrings";

/// A language of the user's own.
struct CustomStrings {
  std::string languageName;
  std::vector<std::string> texts;  ///< one for every message number
};

/// Reads a custom strings file: the version "2.14", the language's name, then for each message two lines of comment and
/// a line of text, in which "\n" is a line feed and a backslash before any other character is dropped.
///
/// A message that the file lacks, or whose conversions differ from the English text's, stays English. Nothing when the
/// version is another or the name is missing.
std::optional<CustomStrings> ParseCustomStrings(std::string_view file);

}  // namespace plotvista
