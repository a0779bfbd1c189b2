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

bool IsUtf8(std::string_view text) {
  while (!text.empty()) {
    if (!TakeUtf8(text)) return false;
  }
  return true;
}

void AppendUtf8(char32_t unicode, std::string& text) {
  if (unicode < 0x80) {
    text += static_cast<char>(unicode);
    return;
  }
  constexpr unsigned char kLeads[] = {0, 0xC0, 0xE0, 0xF0};
  int left = unicode < 0x800 ? 1 : unicode < 0x10000 ? 2 : 3;
  text += static_cast<char>(kLeads[left] | unicode >> 6 * left);
  while (left-- > 0) text += static_cast<char>(0x80 | (unicode >> 6 * left & 0x3F));
}

std::string Windows1252ToUtf8(std::string_view text) {
  std::string utf8;
  for (const char c : text) AppendUtf8(ToUnicode(c), utf8);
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
