#include "mapstore/config/poi_icons.h"

#include <algorithm>

namespace plotvista {
namespace {

/// In the order of the symbols' numbers.
// clang-format off
constexpr std::array<std::string_view, kNamedSymbolCount> kSymbolNameTable = {
    "DEFAULT", "BOX", "HOUSE", "AERIAL", "AIRPORTS", "AMUSEMENT", "ATM", "AUTO_REPAIR", "BOATING", "CAMPS", "EXIT",
    "FIRST_AID", "FIXED_NAV_AID", "FLOAT_BUOY", "FUEL", "GARDENS", "GOLF_COURSES", "HOTEL", "HUNT_FISH", "LARGE_CITIES",
    "LIGHT_HOUSE", "MAJOR_CITIES", "MARINA", "MEDIUM_CITIES", "MUSEUM", "OBSTRUCTION", "PARKS", "RESORT", "RESTUARANTS",
    "ROCKS", "SCUBA", "RV_SERVICES", "SHOOTING", "SIGHT_SEEING", "SMALL_CITIES", "SOUNDINGS", "SPORTS_ARENA", "TOURIST",
    "TRUCK_SERVICES", "WINERIES", "WRECK", "ZOOS", "TRAIN_STATION", "BUS_STATION", "FERRY_TERM", "ARCH", "AREA",
    "ARROYO", "BAR", "BASIN", "BEACH", "BENCH", "BEND", "BRIDGE", "CAPE", "CLIFF", "CRATER", "CROSS", "FALLS", "FLAT",
    "FOREST", "GAP", "GEYSER", "GLACIER", "GUT", "HARBOR", "ISTHMUS", "LAVA", "LEVEE", "LOCALE", "MINE", "OILFIELD",
    "PILLAR", "PLUS", "RANGE", "RAPIDS", "RESERVE", "RIDGE", "SLOPE", "SPRING", "SUMMIT", "SWAMP", "TOWER", "TUNNEL",
    "VALLEY", "WELL", "WOODS"
};
// clang-format on

}  // namespace

std::string_view SymbolName(std::uint8_t symbol) {
  return symbol < kSymbolNameTable.size() ? kSymbolNameTable[symbol] : "";
}

std::uint8_t SymbolNumber(std::string_view name) {
  if (name.empty()) return kEmptySymbol;
  const auto found = std::ranges::find(kSymbolNameTable, name);
  return found == kSymbolNameTable.end() ? 0 : static_cast<std::uint8_t>(found - kSymbolNameTable.begin());
}

PoiIconTable ReadPoiIconTable(const ProfileFile& poiProfile) {
  PoiIconTable table;
  FieldCursor fields = poiProfile.GetFields("LAYERS", "POI_CAT2ICON");
  for (int left = std::min<int>(fields.NextInt(), table.size()); left > 0 && !fields.AtEnd(); --left) {
    const int category = fields.NextInt();
    const std::uint8_t symbol = SymbolNumber(fields.NextToken());
    if (category >= 0 && category < std::ssize(table) && !table[category]) table[category] = symbol;
  }
  return table;
}

}  // namespace plotvista
