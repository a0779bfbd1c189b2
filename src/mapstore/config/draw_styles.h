#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>

#include "mapstore/profile/profile_file.h"

namespace plotvista {

/// Colours are slots 0 to 15 of the map's colour table.
inline constexpr std::uint8_t kBlackColour = 3;
inline constexpr std::uint8_t kYellowColour = 8;

/// A layer of this style takes the style of each feature from its map's tables, by the feature's subtype.
inline constexpr std::uint16_t kStylePerFeature = 1;

struct DrawStyle {
  /// A point symbol, a pen, a fill, a font or a table of icons, as the layer's kind has it.
  std::uint16_t style = 0;
  std::uint8_t colour = kBlackColour;

  bool operator==(const DrawStyle&) const = default;
};

/// "BLACK", "BLUE", "CUST_COLOR1" and so on. An empty name is black; nothing for an unknown one, which a map draws with
/// colour 0.
std::optional<std::uint8_t> ColourByName(std::string_view name);

/// "SOLID_FILL", "US_STREET_LINE" and so on. Nothing for an unknown name, which a map draws with style 0.
std::optional<std::uint16_t> DrawStyleByName(std::string_view name);

/// Styles by layer number or by feature class.
using StyleRangeTable = std::map<int, DrawStyle>;

/// The entry, or `fallback` in black.
DrawStyle LookUpDrawStyle(const StyleRangeTable& table, int index, std::uint16_t fallback);

enum class StyleColours { Absent, Present };

/// Reads `key` and its continuations, "<key>1" to "<key>9".
StyleRangeTable ReadStyleRangeTable(const ProfileFile& profile, std::string_view section, std::string_view key,
                                    StyleColours colours);

}  // namespace plotvista
