#include "kit/fonts/font.h"

namespace plotvista {
namespace {

constexpr int kLowestTrailByte = 161;

int TakeByte(std::string_view& text) {
  const int byte = static_cast<std::uint8_t>(text.front());
  text.remove_prefix(1);
  return byte;
}

}  // namespace

Glyph Font::TakeGlyph(std::string_view& text) const {
  int code = TakeByte(text);
  if (code >= leadByteThreshold_ && !text.empty() && static_cast<std::uint8_t>(text.front()) >= kLowestTrailByte) {
    code = code * 256 + TakeByte(text);
  }
  for (const FontRecord& segment : segments_) {
    const int index = code - segment.firstCode;
    if (index >= 0 && index < std::ssize(segment.glyphs)) return segment.glyphs[index];
  }
  return {};
}

int Font::Width(std::string_view text) const {
  int width = 0;
  while (!text.empty()) width += TakeGlyph(text).width;
  return width;
}

std::string_view Font::Prefix(std::string_view text, int width) const {
  for (std::string_view rest = text; !rest.empty();) {
    const std::size_t taken = text.size() - rest.size();
    width -= TakeGlyph(rest).width;
    if (width < 0) return text.substr(0, taken);
  }
  return text;
}

}  // namespace plotvista
