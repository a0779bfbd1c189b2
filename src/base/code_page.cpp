#include "base/code_page.h"

#include <bit>

namespace plotvista {
namespace {

// Codes 0x80 to 0x9F, the only ones that differ from Unicode. The five unassigned codes stand for themselves.
constexpr unsigned char kFirstSpecial = 0x80;
constexpr std::u32string_view kSpecials = U"€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ";
static_assert(kSpecials.size() == 32);

bool IsSpecial(char32_t code) { return code >= kFirstSpecial && code < kFirstSpecial + kSpecials.size(); }

bool IsContinuation(char byte) { return (byte & 0xC0) == 0x80; }

/// Takes one character off the front of `text`, which is not empty.
std::optional<char32_t> TakeUtf8(std::string_view& text) {
  const auto lead = static_cast<unsigned char>(text.front());
  text.remove_prefix(1);
  const int length = std::countl_one(lead);
  if (length == 0) return lead;
  if (length == 1 || length > 4) return std::nullopt;

  char32_t code = lead & (0x7F >> length);
  for (int i = 1; i < length; ++i, text.remove_prefix(1)) {
    if (text.empty() || !IsContinuation(text.front())) return std::nullopt;
    code = code << 6 | (text.front() & 0x3F);
  }
  if (code < 0x80) return std::nullopt;  // An overlong form must not smuggle in an ASCII character.
  return code;
}

}  // namespace

char32_t ToUnicode(char windows1252) {
  const auto code = static_cast<unsigned char>(windows1252);
  return IsSpecial(code) ? kSpecials[code - kFirstSpecial] : code;
}

std::optional<char> ToWindows1252(char32_t unicode) {
  if (unicode <= 0xFF && !IsSpecial(unicode)) return static_cast<char>(unicode);
  const std::size_t index = kSpecials.find(unicode);
  if (index == std::u32string_view::npos) return std::nullopt;
  return static_cast<char>(kFirstSpecial + index);
}

std::string Windows1252ToUtf8(std::string_view text) {
  std::string utf8;
  for (const char c : text) {
    const char32_t code = ToUnicode(c);
    if (code < 0x80) {
      utf8 += c;
      continue;
    }
    if (code < 0x800) {
      utf8 += static_cast<char>(0xC0 | code >> 6);
    } else {
      utf8 += static_cast<char>(0xE0 | code >> 12);
      utf8 += static_cast<char>(0x80 | (code >> 6 & 0x3F));
    }
    utf8 += static_cast<char>(0x80 | (code & 0x3F));
  }
  return utf8;
}

std::string Utf8ToWindows1252(std::string_view text, char replacement) {
  std::string converted;
  while (!text.empty()) {
    const std::optional<char32_t> code = TakeUtf8(text);
    converted += code ? ToWindows1252(*code).value_or(replacement) : replacement;
  }
  return converted;
}

}  // namespace plotvista
