#include "mapview/world/layer_styles.h"

#include <algorithm>
#include <span>

#include "base/text.h"
#include "mapview/gfx/draw_styles.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::uint8_t kBlueColour = 4;
constexpr std::uint8_t kGreenColour = 5;
constexpr std::uint8_t kMarineWaterColour = 10;

constexpr std::uint16_t kStateHighwayStyle = 4;
constexpr std::uint16_t kRiverStyle = 16;
constexpr int kRoadStyles[] = {2, 3, 4, 5, 6, 8, 9, 11, 12, 13, 37};
constexpr int kMinorRoadStyles[] = {6, 8, 9, 13};
constexpr int kRailwayStyles[] = {7, 10, 14};
constexpr int kWaterStyles[] = {15, 16, 17, 18};

constexpr std::string_view kRoadWords[] = {"Hwy", "Fwy", "Highway", "Freeway", "Road", "Trail", "Street"};
constexpr auto kMinorRoadWords = std::span(kRoadWords).last<3>();
constexpr std::string_view kWaterWords[] = {"Water", "Hydro", "Ocean", "Sea", "Coast", "Lake", "River", "Stream"};

/// The first of `words` that the name contains, in any case; empty if none.
std::string_view FirstWordIn(std::string_view name, std::span<const std::string_view> words) {
  const std::string capitals = ToUpper(name);
  const auto found = std::ranges::find_if(
      words, [&](std::string_view word) { return capitals.find(ToUpper(word)) != std::string::npos; });
  return found == words.end() ? std::string_view() : *found;
}

std::string_view GroupName(const MapSet& set, const LayerRecord& layer) {
  if (layer.searchGroup < 0 || layer.searchGroup >= std::ssize(set.searchGroups)) return {};
  return set.searchGroups[layer.searchGroup].name;
}

/// Some maps begin their groups' names with a code of four characters, as in "D01_Roads".
bool FollowsPrefix(std::string_view name, std::string_view word) {
  constexpr std::size_t kPrefixLength = 4;
  return name.size() > kPrefixLength && name.substr(kPrefixLength).starts_with(word);
}

bool IsLineOfStyle(const LayerRecord& layer, std::span<const int> styles) {
  return layer.kind == GeometryKind::Line && std::ranges::find(styles, layer.current.style) != styles.end();
}

void SetColours(LayerRecord& layer, std::uint8_t normal, std::uint8_t marine) {
  layer.normal.colour = normal;
  layer.alternate.colour = marine;
}

void SetStyle(LayerRecord& layer, std::uint16_t style) {
  layer.current.style = layer.normal.style = layer.alternate.style = style;
}

/// A later rule overrides an earlier one.
void ApplyRules(const MapSet& set, LayerRecord& layer) {
  if (IsWaterLayer(set, layer) || !FirstWordIn(layer.name, kWaterWords).empty()) {
    SetColours(layer, kBlueColour, kMarineWaterColour);
    if (layer.kind == GeometryKind::Line && layer.current.style == line_style::Single) SetStyle(layer, kRiverStyle);
  }
  if (IsParkLayer(set, layer)) {
    SetColours(layer, kGreenColour, kGreenColour);
    SetStyle(layer, kParkStyle);
  }
  if (IsRoadLayer(set, layer)) {
    SetColours(layer, kBlackColour, kBlackColour);
    if (FirstWordIn(layer.name, kRoadWords) == "Highway" && layer.current.style == line_style::Single) {
      SetStyle(layer, kStateHighwayStyle);
    }
  }
}

}  // namespace

bool IsRoadLayer(const MapSet& set, const LayerRecord& layer) {
  if (layer.kind != GeometryKind::Line) return false;
  const std::string_view group = GroupName(set, layer);
  return IsLineOfStyle(layer, kRoadStyles) || !FirstWordIn(layer.name, kRoadWords).empty() ||
         group == "Transport_Network" || FollowsPrefix(group, "Road");
}

bool IsMinorRoadLayer(const MapSet& set, const LayerRecord& layer) {
  if (layer.kind != GeometryKind::Line) return false;
  const std::string_view word = FirstWordIn(layer.name, kRoadWords);
  return IsLineOfStyle(layer, kMinorRoadStyles) || std::ranges::find(kMinorRoadWords, word) != kMinorRoadWords.end() ||
         FollowsPrefix(GroupName(set, layer), "Road");
}

bool IsRailwayLayer(const LayerRecord& layer) { return IsLineOfStyle(layer, kRailwayStyles); }

bool IsWaterLayer(const MapSet& set, const LayerRecord& layer) {
  constexpr std::size_t kComparedLetters = 5;
  const std::string_view group = GroupName(set, layer);
  const std::string_view translated = Text(TextId::Waterways).substr(0, kComparedLetters);
  return IsLineOfStyle(layer, kWaterStyles) || group.starts_with("Hydro") || FollowsPrefix(group, "Hydr") ||
         group.starts_with("Water") || (!group.empty() && group.substr(0, kComparedLetters) == translated);
}

bool IsParkLayer(const MapSet& set, const LayerRecord& layer) {
  const std::string_view group = GroupName(set, layer);
  if (layer.kind != GeometryKind::Area || group.empty()) return false;
  return group == "Parks" || group == Text(TextId::Parks) || FollowsPrefix(group, "Park");
}

bool IsProfiledLayer(const MapSet& set, const LayerRecord& layer) {
  return layer.kind == GeometryKind::Line && !IsWaterLayer(set, layer);
}

void ApplyLayerStyleRules(MapSet& set) {
  for (LayerRecord& layer : set.layers) {
    if (set.maps[layer.mapIndex].greyOnly) ApplyRules(set, layer);
  }
}

void SwitchLayerStyleVariant(MapSet& set, MapUsage usage) {
  for (LayerRecord& layer : set.layers) layer.current = usage == MapUsage::Marine ? layer.alternate : layer.normal;
}

}  // namespace plotvista
