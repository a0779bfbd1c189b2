#include "core/store/waypoint_icons.h"

#include <algorithm>
#include <array>

#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::array<std::string_view, kWaypointIconCount> kWaypointIconTable = {
    "a",  "b",  "c",  "d",  "e",  "f",  "g",  "h",  "i",  "j",  "k",  "l",  "m",  "n",
    "o",  "p",  "q",  "r",  "s",  "t",  "u",  "v",  "w",  "x",  "y",  "z",  "aa", "ab",
    "ac", "ad", "ae", "af", "ag", "ah", "ai", "aj", "ak", "al", "am", "an", "ao", "ap"};

constexpr std::string_view kMapSymbolCode = "zz";
constexpr int kMapSymbol = 105;

static_assert(TextId::SymbolDefault + (kWaypointIconCount - 1) == TextId::SymbolZoo);

int RowOf(int number) { return number >= 0 && number < kWaypointIconCount ? number : 0; }

}  // namespace

std::string_view GetWaypointIconName(int number) { return Text(TextId::SymbolDefault + RowOf(number)); }

std::string_view GetWaypointIconCode(int number) { return kWaypointIconTable[RowOf(number)]; }

int FindWaypointIconByCode(std::string_view code) {
  if (code == kMapSymbolCode) return kMapSymbol;
  return RowOf(static_cast<int>(std::ranges::find(kWaypointIconTable, code) - kWaypointIconTable.begin()));
}

}  // namespace plotvista
