#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_DRIVER_H
#include FT_MODULE_H

#include <algorithm>
#include <cmath>
#include <memory>

#include "base/code_page.h"
#include "tools/mkfonts/strike.h"

namespace plotvista::mkfonts {
namespace {

/// Up to this size a sans-serif is clearer in whole pixels than smoothed.
constexpr int kLargestUnsmoothedEm = 16;
/// Below this size the stems of the bold sans-serif are one pixel wide, like the regular ones.
constexpr int kSmallestBoldEm = 11;
constexpr int kSmallestEm = 5;
constexpr int kSmallestUnitEm = 9;
constexpr double kUnitScale = 0.66;
/// The part of the em that tails reach below the baseline.
constexpr double kDescent = 0.21;

class Rasteriser {
 public:
  Rasteriser(FT_Face face, const FontDescription& font)
      : face_(face), font_(font), ascent_(font.height - Descent(font)) {}

  int Ascent() const { return ascent_; }

  GlyphImage Character(char character) const {
    const GlyphImage image = Letter(character, font_.emSize);
    if (character == '.' || character == ',' || character == ':') return SetApart(image);
    const bool tooThin = font_.typeface == Typeface::SansBold && font_.emSize < kSmallestBoldEm;
    return tooThin && image.width > 0 ? Thickened(image) : image;
  }

  /// The unit's letters in small print, a little apart from the number before them.
  GlyphImage Unit(std::string_view spelling) const {
    constexpr char kDegree = '\xB0';
    const int small = std::max(kSmallestUnitEm, static_cast<int>(std::lround(font_.emSize * kUnitScale)));
    const std::string letters = Utf8ToWindows1252(spelling);
    const int gap = letters.front() == kDegree ? 0 : 1 + font_.emSize / 16;
    GlyphImage unit = Blank(gap);
    for (const char letter : letters) unit = Join(unit, Letter(letter, letter == kDegree ? font_.emSize : small));
    return unit;
  }

 private:
  /// A line much higher than its letters has the spare rows shared between top and bottom.
  static int Descent(const FontDescription& font) {
    const int spare = std::max(font.height - static_cast<int>(std::lround(font.emSize * 1.15)), 0);
    return static_cast<int>(std::lround(font.emSize * kDescent)) + spare / 2;
  }

  bool Smoothed() const {
    return font_.emSize > kLargestUnsmoothedEm || font_.typeface == Typeface::Comic ||
           font_.typeface == Typeface::ComicBold;
  }

  bool Render(FT_UInt index, int emWidth, int emHeight) const {
    const bool hinted = font_.typeface == Typeface::Sans || font_.typeface == Typeface::SansBold;
    const FT_Int32 mode = !Smoothed() ? FT_LOAD_TARGET_MONO : hinted ? FT_LOAD_TARGET_NORMAL : FT_LOAD_FORCE_AUTOHINT;
    return FT_Set_Pixel_Sizes(face_, emWidth, emHeight) == 0 && FT_Load_Glyph(face_, index, FT_LOAD_RENDER | mode) == 0;
  }

  std::uint8_t RenderedOpacity(int x, int y) const {
    const FT_Bitmap& bitmap = face_->glyph->bitmap;
    const unsigned char* const row = bitmap.buffer + y * bitmap.pitch;
    if (bitmap.pixel_mode != FT_PIXEL_MODE_MONO) return row[x];
    return (row[x / 8] << x % 8 & 0x80) != 0 ? 255 : 0;
  }

  /// The cell is widened for a letter that leans out of it, since cells do not overlap.
  GlyphImage CopyRendered() const {
    const FT_GlyphSlot slot = face_->glyph;
    const int columns = static_cast<int>(slot->bitmap.width);
    const int rows = static_cast<int>(slot->bitmap.rows);
    const int left = std::max(slot->bitmap_left, 0);
    const int advance = static_cast<int>((slot->advance.x + 32) / 64) + left - slot->bitmap_left;
    const int width = std::max(advance, left + columns);
    const int top = std::max(std::min(ascent_ - slot->bitmap_top, font_.height - std::min(rows, 1)), 0);

    GlyphImage image{width, Bytes(width * font_.height)};
    for (int y = 0; y < rows; ++y) {
      const int row = std::min(top + y, font_.height - 1);  // A tail that is too long is squeezed into the last row.
      for (int x = 0; x < columns; ++x) {
        std::uint8_t& pixel = image.opacities[row * width + left + x];
        pixel = std::max(pixel, RenderedOpacity(x, y));
      }
    }
    return image;
  }

  GlyphImage Letter(char character, int emSize) const {
    const FT_UInt index = FT_Get_Char_Index(face_, ToUnicode(character));
    if (index == 0) return {};
    // Where an accent would stick out above the line, the letter is made lower rather than cut.
    int emHeight = emSize;
    while (Render(index, emSize, emHeight) && face_->glyph->bitmap_top > ascent_ && emHeight > kSmallestEm) --emHeight;
    return CopyRendered();
  }

  GlyphImage Blank(int width) const { return {width, Bytes(width * font_.height)}; }

  /// With a clear column on either side: a decimal point that touches its digits would turn 51.2 into 512.
  GlyphImage SetApart(const GlyphImage& image) const {
    const auto gapBeside = [&](int column) {
      for (int y = 0; y < font_.height; ++y) {
        if (image.opacities[y * image.width + column] > 0) return Blank(1);
      }
      return Blank(0);
    };
    return Join(Join(gapBeside(0), image), gapBeside(image.width - 1));
  }

  GlyphImage Thickened(const GlyphImage& image) const {
    const GlyphImage column = Blank(1);
    GlyphImage thick = Join(image, column);
    std::ranges::transform(thick.opacities, Join(column, image).opacities, thick.opacities.begin(), std::ranges::max);
    return thick;
  }

  GlyphImage Join(const GlyphImage& first, const GlyphImage& second) const {
    GlyphImage joined{first.width + second.width};
    for (int y = 0; y < font_.height; ++y) {
      for (const GlyphImage* part : {&first, &second}) {
        std::copy_n(part->opacities.begin() + y * part->width, part->width, std::back_inserter(joined.opacities));
      }
    }
    return joined;
  }

  FT_Face face_;
  const FontDescription& font_;
  int ascent_;
};

}  // namespace

Result<Strike> Rasterise(const std::filesystem::path& outlines, const FontDescription& font) {
  FT_Library library = nullptr;
  if (FT_Init_FreeType(&library) != 0) return Failure{"cannot start FreeType"};
  const std::unique_ptr<FT_LibraryRec_, decltype(&FT_Done_FreeType)> owner(library, FT_Done_FreeType);
  // The older interpreter also fits the upright stems to whole pixels.
  const FT_UInt interpreter = TT_INTERPRETER_VERSION_35;
  FT_Property_Set(library, "truetype", "interpreter-version", &interpreter);
  FT_Face face = nullptr;
  if (FT_New_Face(library, outlines.c_str(), 0, &face) != 0)
    return Failure{"cannot read the font " + outlines.string()};

  const Rasteriser rasteriser(face, font);
  Strike strike{rasteriser.Ascent()};
  for (std::size_t code = 0; code < strike.glyphs.size(); ++code) {
    if (code >= ' ') {
      strike.glyphs[code] = rasteriser.Character(static_cast<char>(code));
    } else if (code < kUnitGlyphSpellings.size() && !kUnitGlyphSpellings[code].empty()) {
      strike.glyphs[code] = rasteriser.Unit(kUnitGlyphSpellings[code]);
    }
  }
  return strike;
}

}  // namespace plotvista::mkfonts
