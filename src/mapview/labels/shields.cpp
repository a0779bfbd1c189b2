#include "mapview/labels/shields.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "mapstore/config/map_info.h"
#include "mapview/art/map_art.h"

namespace plotvista {
namespace {

struct ShieldChoice {
  Shield shield;
  std::string_view text;
};

/// The shield types of a map's configuration, in the order of their numbers.
enum ShieldType { kInterstate, kState, kUs, kWholeText, kDigits };

struct ClassRange {
  int first;
  int last;
  ShieldType type;
};

/// For street maps of version 1.0, which bring no table of their own.
constexpr int kVersionWithBuiltInShields = 1000;
constexpr ClassRange kShieldTypeTable[] = {
    {14, 14, kState},      {15, 15, kUs},         {16, 16, kState},  {17, 17, kUs},     {18, 18, kInterstate},
    {26, 26, kInterstate}, {30, 30, kState},      {31, 31, kUs},     {33, 33, kState},  {34, 34, kUs},
    {35, 35, kInterstate}, {40, 51, kWholeText},  {64, 64, kDigits}, {66, 66, kDigits}, {68, 68, kDigits},
    {89, 92, kWholeText},  {97, 100, kWholeText},
};

std::optional<ShieldChoice> ShieldOfType(int type, std::string_view text) {
  constexpr std::array kShapes{Shield::Interstate, Shield::State, Shield::Us, Shield::ByLength, Shield::ByLength};
  if (type < 0 || type >= std::ssize(kShapes)) return std::nullopt;
  const auto digit = std::ranges::find_if(text, IsDigit);
  if (type != kWholeText && digit != text.end()) text = {digit, text.end()};
  return ShieldChoice{kShapes[type], text};
}

/// "1A2", "A1", "AB12", "A-1" or "AB-1".
bool LooksLikeRoadNumber(std::string_view text) {
  if (IsDigit(text.front()) && IsDigit(text.back())) return true;
  const auto letters = std::ranges::find_if_not(text, IsUpper) - text.begin();
  text.remove_prefix(letters);
  if (text.starts_with('-')) text.remove_prefix(1);
  return (letters == 1 || letters == 2) && !text.empty() && IsDigit(text.front());
}

std::optional<ShieldChoice> ShieldOfText(std::string_view text) {
  if (text.empty() || text.size() > kLongestShieldText) return std::nullopt;
  constexpr ShieldChoice kPrefixes[] = {{Shield::Interstate, "I-"}, {Shield::State, "S-"}, {Shield::Us, "US"}};
  for (const auto& [shield, prefix] : kPrefixes) {
    if (text.starts_with(prefix)) return ShieldChoice{shield, text.substr(prefix.size())};
  }
  return LooksLikeRoadNumber(text) ? std::optional(ShieldChoice{Shield::ByLength, text}) : std::nullopt;
}

std::optional<ShieldChoice> LookupShieldByClass(std::string_view text, const RoadIdentity& road) {
  const auto& [map, roadClass] = road;
  if (!map || roadClass == 0) return ShieldOfText(text);
  if (map->highwayShield) {
    return map->highwayShield->roadClass == roadClass ? ShieldOfType(map->highwayShield->shieldType, text)
                                                      : std::nullopt;
  }
  if (map->versionNumber != kVersionWithBuiltInShields || map->type != MapType::StreetRoute) return ShieldOfText(text);
  for (const ClassRange& range : kShieldTypeTable) {
    if (roadClass >= range.first && roadClass <= range.last) return ShieldOfType(range.type, text);
  }
  return std::nullopt;
}

}  // namespace

bool ClassifyShield(LabelRecord& label, const RoadIdentity& road) {
  const std::optional<ShieldChoice> choice = LookupShieldByClass(label.text, road);
  if (!choice || choice->text.empty() || choice->text.size() > kLongestShieldText) return false;
  label.style = ShieldStyle(choice->shield, choice->text.size());
  label.text = std::string(choice->text);
  return true;
}

}  // namespace plotvista
