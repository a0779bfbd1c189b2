#pragma once

#include <optional>
#include <string>
#include <string_view>

// Inside the program and in its files, text is Windows-1252. UTF-8 is only met at the edges: editable sources, the
// keyboard and the terminal.

namespace plotvista {

char32_t ToUnicode(char windows1252);
std::optional<char> ToWindows1252(char32_t unicode);

/// Whether all of `text` is well-formed.
bool IsUtf8(std::string_view text);
void AppendUtf8(char32_t unicode, std::string& text);

std::string Windows1252ToUtf8(std::string_view text);

/// A character that the code page lacks, or a malformed sequence, becomes `replacement`.
std::string Utf8ToWindows1252(std::string_view text, char replacement = '?');

}  // namespace plotvista
