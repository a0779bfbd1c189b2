#pragma once

#include <string>
#include <string_view>

// Files that people make, with any editor or spreadsheet.

namespace plotvista {

/// The text of such a file in the bytes that it has, but for what editors add or do in their own way: no byte-order
/// mark, UTF-8 in place of UTF-16, and line feeds where the lines ended in carriage returns alone.
std::string PlainText(std::string_view file);

/// The same in UTF-8, also from Windows-1252. Where the file begins with the mark of UTF-8, so do lines that a program
/// has added to it in Windows-1252.
std::string PlainUtf8(std::string_view file);

/// The same for a plain text that has lines in UTF-8 and others in Windows-1252.
std::string LinesInUtf8(std::string_view text);

/// The same in Windows-1252, and without the padding of a file transfer. A line with letters that Windows-1252 lacks
/// stays in UTF-8, so that nothing is lost when the unit writes it back.
std::string PlainWindows1252(std::string_view file);

/// A text for the unit: in Windows-1252, or as it is where that lacks a letter. `ToUtf8` turns either back.
std::string FromUtf8(std::string_view utf8);
/// The same for a field of `longest` bytes, cut between letters: with half a letter, `ToUtf8` would garble the others.
std::string FromUtf8(std::string_view utf8, std::size_t longest);
std::string ToUtf8(std::string_view text);

/// A file that the unit writes: all in Windows-1252, or all in UTF-8 with a byte-order mark where that lacks a letter.
std::string EncodeFile(std::string_view utf8);

/// With a point where a comma is followed by a digit, for numbers in files that know no other comma: most of Europe
/// writes "43,735".
std::string WithDecimalPoint(std::string_view number);

/// The text of a cell without the quotes that spreadsheets put around some, as around "Pillar, north". Not for numbers:
/// "1,234" in quotes may well be a thousand.
std::string TextOfCell(std::string_view cell);

}  // namespace plotvista
