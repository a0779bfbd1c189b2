#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "kit/fonts/font.h"

namespace plotvista {

/// The fonts that come with a user's own language.
struct CustomFonts {
  bool doubleByte = false;
  std::map<FontId, Font> fonts;
  std::vector<std::unique_ptr<std::string>> pixels;  ///< what the fonts' glyphs point into
};

/// Reads the text of a custom fonts file. Its numbers and rows are separated by white space:
///
///     double-byte flag, number of fonts
///     for each font:       a line of comment
///                          a line with the names of the built-in fonts that it replaces
///                          number of segments, lead-byte threshold
///     for each segment:    height, first code, last code, bytes per line (at least an eighth of all its widths)
///     for each character:  code, width and, unless that is 0, one word for each row: "*" sets a pixel
///
/// Unknown font names are skipped.
Result<CustomFonts> ParseCustomFonts(std::string_view text);

}  // namespace plotvista
