#pragma once

#include <array>
#include <filesystem>

#include "base/bytes.h"
#include "base/result.h"
#include "kit/fonts/font_catalog.h"

namespace plotvista::mkfonts {

struct GlyphImage {
  int width = 0;
  Bytes opacities;  ///< row after row, as many as the font is high
};

/// One font at one size.
struct Strike {
  int ascent = 0;
  std::array<GlyphImage, 256> glyphs;
};

/// All of Windows-1252 and the unit glyphs, from an outline font. A character that it lacks has no width.
Result<Strike> Rasterise(const std::filesystem::path& outlines, const FontDescription& font);

/// Square glyphs from a drawing like data/fonts/symbols.txt.
Result<Strike> ReadSymbols(const std::filesystem::path& drawing, const FontDescription& font);

}  // namespace plotvista::mkfonts
