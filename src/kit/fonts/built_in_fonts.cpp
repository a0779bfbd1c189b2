#include "kit/fonts/built_in_glyphs.h"
#include "kit/fonts/font.h"
#include "kit/fonts/font_table.h"

namespace plotvista {
namespace {

std::vector<Font> MakeBuiltInFonts() {
  std::vector<Font> fonts;
  for (std::size_t i = 0; i < kFontCatalog.size(); ++i) {
    const auto& [ascent, glyphs] = kBuiltInGlyphs[i];
    fonts.push_back(Font(kFontCatalog[i].height, ascent, {{0, {glyphs.begin(), glyphs.end()}}}));
  }
  return fonts;
}

}  // namespace

const Font& BuiltInFont(FontId font) {
  static const std::vector<Font> fonts = MakeBuiltInFonts();
  return fonts[static_cast<std::size_t>(font)];
}

const Font& GetFont(FontId font) { return FontTable::Exists() ? FontTable::Instance().Get(font) : BuiltInFont(font); }

}  // namespace plotvista
