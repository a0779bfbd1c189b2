#pragma once

#include <array>
#include <string_view>

// What the font generator and the program agree on.

namespace plotvista {

enum class FontId {
  Arial11,
  Arial15,
  B11Arial,
  BArial13,
  BArial15,
  BArial16,
  BArial19,
  BArial21,
  BArial32,
  ComicSans8,
  ComicSans16,
  ComicSansBold8,
  ComicSansBold9,
  ComicSansBold16,
  Small8,
  Small9,
  Small8Bold,
  Small9Bold,
  Symbols,  ///< see `symbol` below
};

enum class Typeface { Sans, SansBold, Comic, ComicBold, Symbols };

struct FontDescription {
  std::string_view name;  ///< as in the custom fonts file
  int height;             ///< of a line, in pixels
  Typeface typeface;
  int emSize;      ///< in pixels
  FontId smaller;  ///< for a text that does not fit; the font itself when nothing smaller is readable
};

/// In the order of FontId.
inline constexpr std::array<FontDescription, 19> kFontCatalog = {{
    {"Arial_11", 14, Typeface::Sans, 12, FontId::Small9},
    {"Arial_15", 16, Typeface::Sans, 14, FontId::Arial11},
    {"B11Arial", 13, Typeface::SansBold, 11, FontId::Small9},
    {"BArial_13", 15, Typeface::SansBold, 13, FontId::B11Arial},
    {"BArial_15", 18, Typeface::SansBold, 15, FontId::BArial13},
    {"BArial_16", 19, Typeface::SansBold, 16, FontId::BArial15},
    {"BArial_19", 21, Typeface::SansBold, 18, FontId::BArial16},
    {"BArial_21", 24, Typeface::SansBold, 21, FontId::BArial19},
    {"BArial_32", 37, Typeface::SansBold, 32, FontId::BArial21},
    {"ComicSans8", 12, Typeface::Comic, 11, FontId::Small9},
    {"ComicSans16", 23, Typeface::Comic, 18, FontId::Arial15},
    {"ComicSansBold8", 12, Typeface::ComicBold, 11, FontId::Small9},
    {"ComicSansBold9", 14, Typeface::ComicBold, 13, FontId::ComicSansBold8},
    {"ComicSansBold16", 23, Typeface::ComicBold, 18, FontId::BArial15},
    {"Small8", 10, Typeface::Sans, 9, FontId::Small8},
    {"Small9", 11, Typeface::Sans, 10, FontId::Small8},
    {"Small8_bold", 10, Typeface::SansBold, 9, FontId::Small8},
    {"Small9_bold", 11, Typeface::SansBold, 10, FontId::Small9},
    {"Symbols", 10, Typeface::Symbols, 10, FontId::Symbols},
}};

constexpr const FontDescription& Describe(FontId font) { return kFontCatalog[static_cast<std::size_t>(font)]; }

/// In the text fonts these character codes each draw a unit in one cell. The spellings are UTF-8.
inline constexpr std::array<std::string_view, 19> kUnitGlyphSpellings = {
    "", "mi", "nm", "km", "mph", "kn", "km/h", "ft", "m", "", "°M", "°T", "°", "AM", "PM", "mil", "milT", "milM", "yd"};

/// The characters of FontId::Symbols.
namespace symbol {
inline constexpr int kWaypointCount = 42;
/// The picture of a waypoint symbol; an unknown number shows as symbol 0.
constexpr char Waypoint(int number) {
  return static_cast<char>(number >= 0 && number < kWaypointCount ? number + 1 : 1);
}
inline constexpr char LeftArrow = '`';
inline constexpr char RightArrow = 'a';
inline constexpr char Pointer = 'w';
inline constexpr char Sun = 'x';
inline constexpr char Moon = 'y';
}  // namespace symbol

}  // namespace plotvista
