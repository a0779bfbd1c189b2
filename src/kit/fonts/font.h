#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "kit/fonts/font_catalog.h"

namespace plotvista {

/// The picture of one character. Glyphs are drawn side by side, so the width includes the gap to the next.
struct Glyph {
  int width = 0;
  int height = 0;
  const char* pixels = nullptr;  ///< width x height opacities, row after row

  /// 0 (clear) to 255 (solid).
  int Opacity(int x, int y) const { return static_cast<std::uint8_t>(pixels[y * width + x]); }
};

/// A bitmap font. It does not own the pixels of its glyphs.
class Font {
 public:
  /// The glyphs of consecutive character codes.
  struct FontRecord {
    int firstCode = 0;
    std::vector<Glyph> glyphs;
  };

  /// No byte reaches this threshold, so every character is one byte long.
  static constexpr int kSingleByte = 256;

  /// A byte from `leadByteThreshold` on, followed by a byte of 161 or more, forms one character with it.
  Font(int height, int ascent, std::vector<FontRecord> segments, int leadByteThreshold = kSingleByte)
      : height_(height), ascent_(ascent), segments_(std::move(segments)), leadByteThreshold_(leadByteThreshold) {}

  int Height() const { return height_; }
  /// The rows above the baseline.
  int Ascent() const { return ascent_; }
  int Width(std::string_view text) const;

  /// Takes the first character off a text that is not empty. One that the font lacks has no width.
  Glyph TakeGlyph(std::string_view& text) const;
  /// The longest run of whole characters at the start of `text` that is at most `width` pixels wide.
  std::string_view Prefix(std::string_view text, int width) const;

 private:
  int height_;
  int ascent_;
  std::vector<FontRecord> segments_;
  int leadByteThreshold_;
};

const Font& BuiltInFont(FontId font);

/// The font in use under that name: the built-in one, unless the FontTable has replaced it.
const Font& GetFont(FontId font);

inline int TextWidth(std::string_view text, FontId font) { return GetFont(font).Width(text); }
inline int TextHeight(FontId font) { return GetFont(font).Height(); }

}  // namespace plotvista
