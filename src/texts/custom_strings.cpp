#include "texts/custom_strings.h"

#include "base/text.h"
#include "base/version.h"
#include "texts/format_text.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::size_t kLongestName = 255;
constexpr std::size_t kHeaderLines = 2;
constexpr std::size_t kCommentLines = 2;

std::vector<std::string_view> SplitLines(std::string_view file) {
  std::vector<std::string_view> lines = Split(file, '\n');
  if (lines.back().empty()) lines.pop_back();
  for (std::string_view& line : lines) line = line.substr(0, line.find_first_of(std::string_view("\r\0", 2)));
  return lines;
}

bool IsOurVersion(std::string_view line) {
  const std::vector<std::string_view> numbers = Split(line, '.');
  const auto leadingNumber = [](std::string_view text) {
    text = Trim(text);
    return ParseNumber<int>(text.substr(0, text.find_first_not_of("0123456789")));
  };
  return numbers.size() >= 2 && leadingNumber(numbers[0]) == kMajorVersion &&
         leadingNumber(numbers[1]) == kMinorVersion;
}

std::string Unescape(std::string_view line) {
  std::string text;
  bool escaped = false;
  for (const char c : line) {
    if (escaped || c != '\\') text += escaped && c == 'n' ? '\n' : c;
    escaped = !escaped && c == '\\';
  }
  return text;
}

}  // namespace

std::optional<CustomStrings> ParseCustomStrings(std::string_view file) {
  const std::vector<std::string_view> lines = SplitLines(file);
  if (lines.size() < kHeaderLines || !IsOurVersion(lines[0])) return std::nullopt;

  CustomStrings strings{.languageName = std::string(lines[1].substr(0, kLongestName))};
  for (std::size_t number = 0; number < kTextCount; ++number) {
    std::string text(BuiltInText(static_cast<TextId>(number), Language::English));
    const std::size_t line = kHeaderLines + number * (kCommentLines + 1) + kCommentLines;
    if (line < lines.size()) {
      std::string custom = Unescape(lines[line]);
      if (ListConversions(custom) == ListConversions(text)) text = std::move(custom);
    }
    strings.texts.push_back(std::move(text));
  }
  return strings;
}

}  // namespace plotvista
