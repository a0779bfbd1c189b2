#include "base/plain_text.h"

#include <algorithm>
#include <optional>

#include "base/bytes.h"
#include "base/code_page.h"
#include "base/text.h"

namespace plotvista {
namespace {

constexpr std::string_view kMark = "\xEF\xBB\xBF";
/// What a file transfer fills its last block with.
constexpr std::string_view kPadding("\0\x1A", 2);

/// Of a UTF-16 file: half of each line end is a zero, and mostly half of the first character, which tells where there
/// is no mark. More zeros after it are what a power cut leaves.
std::optional<ByteOrder> OrderOfUtf16(std::string_view file) {
  if (file.size() < 2 || (file.size() > 2 && file.find('\0') == std::string_view::npos)) return std::nullopt;
  if (file.substr(1).starts_with(std::string_view("\0\0\0", 3))) return std::nullopt;
  if (file.starts_with("\xFF\xFE") || (file[0] != '\0' && file[1] == '\0')) return ByteOrder::Little;
  if (file.starts_with("\xFE\xFF") || (file[0] == '\0' && file[1] != '\0')) return ByteOrder::Big;
  return std::nullopt;
}

std::string Utf16ToUtf8(std::string_view file, ByteOrder order) {
  file = file.substr(0, file.find_last_not_of(kPadding.back()) + 1);  // Two of them would be a letter.
  ByteReader units(AsBytes(file), order);
  std::string text;
  while (units.Remaining() >= 2) {
    char32_t code = units.U16();
    if ((code & 0xFC00) == 0xD800) code = 0x10000 + ((code & 0x3FF) << 10 | (units.U16() & 0x3FF));
    AppendUtf8(code, text);
  }
  return text;
}

/// Nothing when that lacks a letter.
std::optional<std::string> InWindows1252(std::string_view utf8) {
  std::string text = Utf8ToWindows1252(utf8, '\0');
  return text.find('\0') == std::string::npos ? std::optional(std::move(text)) : std::nullopt;
}

std::string ConvertLines(std::string_view text, std::string (*convert)(std::string_view line)) {
  std::string converted;
  for (const std::string_view line : Split(text, '\n')) converted.append(convert(line)).push_back('\n');
  converted.pop_back();
  return converted;
}

}  // namespace

std::string PlainText(std::string_view file) {
  const std::optional<ByteOrder> order = OrderOfUtf16(file);
  std::string text = order ? Utf16ToUtf8(file, *order) : std::string(file);
  if (text.starts_with(kMark)) text.erase(0, kMark.size());
  if (text.find('\n') == std::string::npos) std::ranges::replace(text, '\r', '\n');
  return text;
}

std::string PlainUtf8(std::string_view file) {
  std::string text = PlainText(file);
  if (IsUtf8(text)) return text;
  // Without the mark, a line that could be either is like the others.
  return file.starts_with(kMark) ? LinesInUtf8(text) : Windows1252ToUtf8(text);
}

std::string LinesInUtf8(std::string_view text) {
  return ConvertLines(text,
                      [](std::string_view line) { return IsUtf8(line) ? std::string(line) : Windows1252ToUtf8(line); });
}

std::string PlainWindows1252(std::string_view file) {
  std::string text = PlainUtf8(file);
  text.resize(text.find_last_not_of(kPadding) + 1);
  return ConvertLines(text, FromUtf8);
}

std::string FromUtf8(std::string_view utf8) { return InWindows1252(utf8).value_or(std::string(utf8)); }

std::string FromUtf8(std::string_view utf8, std::size_t longest) {
  constexpr std::size_t kLongestLetter = 4;
  utf8 = utf8.substr(0, kLongestLetter * longest);
  std::string text = FromUtf8(utf8);
  for (; text.size() > longest; text = FromUtf8(utf8)) {
    while ((utf8.back() & 0xC0) == 0x80) utf8.remove_suffix(1);
    utf8.remove_suffix(1);
  }
  return text;
}

std::string ToUtf8(std::string_view text) {
  const bool isUtf8 = IsUtf8(text) && !InWindows1252(text);
  return isUtf8 ? std::string(text) : Windows1252ToUtf8(text);
}

std::string EncodeFile(std::string_view utf8) { return InWindows1252(utf8).value_or(std::string(kMark).append(utf8)); }

std::string WithDecimalPoint(std::string_view number) {
  std::string text(number);
  for (std::size_t i = 1; i < text.size(); ++i) {
    if (text[i - 1] == ',' && IsDigit(text[i])) text[i - 1] = '.';
  }
  return text;
}

std::string TextOfCell(std::string_view cell) {
  constexpr std::string_view kQuote = "\"", kDoubled = "\"\"";
  if (cell.size() < kDoubled.size() || !cell.starts_with(kQuote) || !cell.ends_with(kQuote)) return std::string(cell);
  cell = cell.substr(1, cell.size() - kDoubled.size());
  std::string text;
  for (std::size_t i = 0; i < cell.size(); ++i) {
    text += cell[i];
    if (cell.substr(i).starts_with(kDoubled)) ++i;
  }
  return text;
}

}  // namespace plotvista
