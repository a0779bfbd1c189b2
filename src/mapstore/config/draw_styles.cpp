#include "mapstore/config/draw_styles.h"

#include <algorithm>
#include <span>
#include <string>

#include "base/text.h"

namespace plotvista {
namespace {

struct NamedNumber {
  std::string_view name;
  std::uint8_t number;
};

// clang-format off
constexpr NamedNumber kColours[] = {
    {"", kBlackColour}, {"LIGHT_GRAY", 1}, {"DARK_GRAY", 2}, {"BLACK", kBlackColour}, {"BLUE", 4}, {"GREEN", 5},
    {"DARK_BLUE", 6}, {"RED", 7}, {"YELLOW", kYellowColour}, {"ORANGE", 9}, {"CYAN", 10}, {"BROWN", 11},
    {"PAIL_YELLOW", 12}, {"PAIL_GREEN", 13}, {"DARK_RED", 14}, {"MAGENTA", 15},
    {"CUST_COLOR1", 9}, {"CUST_COLOR2", 10}, {"CUST_COLOR3", 11}, {"CUST_COLOR4", 12}, {"CUST_COLOR5", 13},
    {"CUST_COLOR6", 14},
};

/// A number means one thing for points, another for lines and a third for areas.
constexpr NamedNumber kDrawStyles[] = {
    {"ADMIN_LINE", 26}, {"ADMIN_OUTLINE", 15}, {"AIRPORTS", 16}, {"ANCHOR_AREA", 16}, {"ARIAL11", 2}, {"B11ARIAL", 1},
    {"BOX_PATT", 4}, {"BUS_STATION", 23}, {"DASH_FILL", 6}, {"DASH_LINE", 29}, {"DOT_FILL", 18}, {"DOT_LINE", 28},
    {"DOUBLE_DASH_LINE", 32}, {"EUROPE_SHLD", 3}, {"EUR_HW_LINE", 11}, {"EUR_MAJOR_RD_LINE", 12}, {"EUR_RR_LINE", 14},
    {"EUR_STREET_LINE", 13}, {"FERRY_TERM", 24}, {"FIXED_NAV_AID", 17}, {"FLOAT_BUOY", 18}, {"HEX_PATT", 5},
    {"HIGHWAY_LINE", 37}, {"HORIZ_DASH_FILL", 19}, {"HYDRO_DAM_LINE", 17}, {"LARGE_CITIES", 13}, {"LIGHTSEC", 29},
    {"LIGHT_HOUSE", 19}, {"MAJOR_CITIES", 12}, {"MANNOT_POINT", 28}, {"MAP_BORDER", 27}, {"MARINA", 20},
    {"MCOMBO_AREA", 1}, {"MCOMBO_LINE", 1}, {"MCOMBO_POINT", 1}, {"MDASH_LINE", 23}, {"MDASH_OUTLINE", 12},
    {"MDEPTH_AREA", 9}, {"MDEPTH_LINE", 20}, {"MDOT_LINE", 21}, {"MDOT_OUTLINE", 10}, {"MEDIUM_CITIES", 14},
    {"MSHORT_DASH_LINE", 24}, {"MSOLID_LINE", 22}, {"MSOLID_OUTLINE", 11}, {"MSOUNDING_POINT", 27}, {"MUNDUL_LINE", 25},
    {"MUNDUL_OUTLINE", 13}, {"NOTHING_AREA", 0}, {"NOTHING_LINE", 0}, {"NOTHING_POINT", 0}, {"NO_FILL", 8},
    {"OBSTRUCTION", 21}, {"OUTLINE_WHITE_FILL", 14}, {"RESTRICT_AREA", 17}, {"RIVER_LINE", 16}, {"SINGLE_LINE", 19},
    {"SLANT_PATT", 3}, {"SMALL9", 0}, {"SMALL_CITIES", 15}, {"SOLID_FILL", 2}, {"STREAM_LINE", 15}, {"TEXT_POINT", 31},
    {"THICK_DASH_LINE", 31}, {"THICK_LINE", 30}, {"THICK_OUTLINE", 20}, {"THINMESH_FILL", 7}, {"TRAIL_LINE", 9},
    {"TRAIN_STATION", 22}, {"US_FEDERAL_HW_LINE", 3}, {"US_FEDERAL_SHLD", 2}, {"US_INTERSTATE_HW_LINE", 2},
    {"US_INTERSTATE_SHLD", 0}, {"US_MAJOR_RD_LINE", 5}, {"US_RAIL_ROAD", 10}, {"US_RR_LINE", 7},
    {"US_STATE_HW_LINE", 4}, {"US_STATE_SHLD", 1}, {"US_STREET_LINE", 6}, {"US_UNPAVED_RD_LINE", 8},
    {"WATERFALL_LINE", 18},
};
// clang-format on

constexpr int kStyleIndexLimit = 1024;
constexpr int kLastContinuation = 9;
constexpr std::uint16_t kNoStyle = 0xFFFF;

std::optional<std::uint8_t> FindNumber(std::span<const NamedNumber> table, std::string_view name) {
  const auto found = std::ranges::find(table, name, &NamedNumber::name);
  if (found == table.end()) return std::nullopt;
  return found->number;
}

void ReadStyleEntry(FieldCursor& fields, StyleColours colours, StyleRangeTable& table) {
  const int index = fields.NextInt();
  if (index >= kStyleIndexLimit) return;
  DrawStyle entry;
  if (colours == StyleColours::Present) entry.colour = ColourByName(fields.NextToken()).value_or(0);
  const std::string_view word = fields.NextToken();
  if (index < 0 || (index == 0 && word.empty())) return;
  const bool isName = !word.empty() && IsUpper(ToUpper(word.front()));
  entry.style = isName ? DrawStyleByName(word).value_or(0) : static_cast<std::uint16_t>(FieldCursor(word).NextInt());
  if (entry.style == kNoStyle) {
    table.erase(index);
  } else {
    table[index] = entry;
  }
}

}  // namespace

std::optional<std::uint8_t> ColourByName(std::string_view name) { return FindNumber(kColours, name); }

std::optional<std::uint16_t> DrawStyleByName(std::string_view name) { return FindNumber(kDrawStyles, name); }

DrawStyle LookUpDrawStyle(const StyleRangeTable& table, int index, std::uint16_t fallback) {
  const auto found = table.find(index);
  return found == table.end() ? DrawStyle{.style = fallback} : found->second;
}

StyleRangeTable ReadStyleRangeTable(const ProfileFile& profile, std::string_view section, std::string_view key,
                                    StyleColours colours) {
  StyleRangeTable table;
  for (int part = 0; part <= kLastContinuation; ++part) {
    FieldCursor fields = profile.GetFields(section, std::string(key) + (part == 0 ? "" : std::to_string(part)));
    if (fields.AtEnd()) break;
    fields.ReadCounted([&] { ReadStyleEntry(fields, colours, table); });
  }
  return table;
}

}  // namespace plotvista
