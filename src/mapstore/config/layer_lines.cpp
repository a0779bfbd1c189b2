#include "mapstore/config/layer_lines.h"

#include <algorithm>
#include <limits>

#include "base/text.h"

namespace plotvista {
namespace {

constexpr std::string_view kLabelSection = "DYNA_LBLS_ACLV_INFO";

LevelRange ReadLevelRange(FieldCursor& fields) {
  const auto level = [&] { return std::max(fields.NextInt(), 0); };
  return {level(), level()};
}

LayerRecord ParseLayerLine(std::string_view line) {
  FieldCursor fields(line);
  LayerRecord layer{.name = std::string(fields.ReadWord().substr(0, kLongestLayerName))};
  const std::string baseName(fields.ReadWord());
  layer.dataMember = baseName + ".lay";
  layer.indexMember = baseName.substr(0, baseName.find('.')) + ".clt";
  layer.blockCacheSize = std::clamp<int>(fields.NextInt(), 0, std::numeric_limits<std::uint16_t>::max());
  layer.enabled = layer.visible = fields.NextInt() != 0;
  layer.searchTable = std::max(fields.NextInt(), -1);
  for (LayerLevels& levels : layer.levels) {
    levels = {.shown = ReadLevelRange(fields), .labels = ReadLevelRange(fields), .lineLabels = ReadLevelRange(fields)};
  }
  layer.normal.colour = ColourByName(fields.ReadWord()).value_or(0);
  layer.normal.style = DrawStyleByName(fields.ReadWord()).value_or(0);
  return layer;
}

Result<void> AppendLayers(const ProfileFile& profile, std::size_t count, std::vector<LayerRecord>& layers) {
  ProfileWalk walk(profile, "LAYERS");
  for (std::size_t number = 0; number < count; ++number) {
    const std::string key = std::to_string(number);
    std::string_view line = walk.GetNextString(key);
    if (line.empty()) line = profile.GetString("LAYERS", key);
    if (line.empty()) return Failure{Format(" does not describe its layer %zu", layers.size())};
    layers.push_back(ParseLayerLine(line));
  }
  return {};
}

void ApplyStyleTables(const ProfileFile& profile, MapLayers& map) {
  const StyleRangeTable land = ReadStyleRangeTable(profile, "COLORS4BITS", "LAY_COLOR", StyleColours::Present);
  const StyleRangeTable sea = ReadStyleRangeTable(profile, "MARINE_MODE", "LAY_COLOR4BITS", StyleColours::Present);
  map.greyOnly = land.empty();
  for (int number = 0; number < std::ssize(map.layers); ++number) {
    LayerRecord& layer = map.layers[number];
    if (land.contains(number)) layer.normal = land.at(number);
    layer.current = layer.normal;
    layer.alternate = sea.contains(number) ? sea.at(number) : layer.normal;
    if (layer.normal.colour > kBlackColour) map.greyOnly = false;
  }
}

void ApplyChartLevels(std::vector<LayerRecord>& layers) {
  struct Limits {
    int shown;
    int labels;
  };
  /// For detail steps 0 and 1.
  using ChartLimits = std::array<Limits, 2>;
  constexpr ChartLimits kUsual{{{7, 7}, {6, 6}}};
  static const std::map<std::size_t, ChartLimits> kByLayer{
      {3, {{{7, 7}, {5, 4}}}}, {4, {{{7, 6}, {6, 6}}}}, {6, {{{7, 6}, {6, 6}}}}};

  for (std::size_t number = 0; number < layers.size(); ++number) {
    const ChartLimits& limits = kByLayer.contains(number) ? kByLayer.at(number) : kUsual;
    for (std::size_t step = 0; step < limits.size(); ++step) {
      layers[number].levels[step].shown.to = limits[step].shown;
      layers[number].levels[step].labels.to = limits[step].labels;
    }
  }
}

}  // namespace

Result<MapLayers> ReadLayerColours(const MapConfig& map) {
  MapLayers result;
  Result<void> read = AppendLayers(map.profile, map.OwnLayers().count, result.layers);
  if (read) read = AppendLayers(map.poiProfile, map.poiLayers.count, result.layers);
  if (!read) return Failure{map.name + read.Error().message};

  const auto layer = [&](std::size_t number) -> LayerRecord& { return result.layers[number - map.layers.first]; };
  for (const std::size_t number : map.layers.Indexes()) layer(number).mapIndex = map.mapIndex;
  for (const std::size_t number : map.poiLayers.Indexes()) layer(number).searchTable = std::max(map.poiIndex, -1);
  for (const std::size_t number : map.ReadLayerList(kLabelSection, "REDUNDANCY_LBLS_LAYS")) {
    layer(number).labelsMayRepeat = true;
  }
  ApplyStyleTables(map.profile, result);
  if (map.mapIndex > 0) {
    result.hasOwnColours = result.layers.front().levels.front().shown.to != kChartMarkerLevel;
    if (!result.hasOwnColours) ApplyChartLevels(result.layers);
  }
  return result;
}

std::optional<std::size_t> LabelRulesTable::BitOf(GeometryKind kind, int featureClass) {
  const int row = static_cast<int>(kind) - static_cast<int>(GeometryKind::Point);
  if (row < 0 || row >= kKinds || featureClass < 0 || featureClass >= kClasses) return std::nullopt;
  return row * kClasses + featureClass;
}

void LabelRulesTable::MarkLayerGeometryKind(GeometryKind kind, int featureClass) {
  if (const auto bit = BitOf(kind, featureClass)) forbidden_.set(*bit);
}

bool LabelRulesTable::IsLayerLabelled(GeometryKind kind, int featureClass) const {
  const auto bit = BitOf(kind, featureClass);
  return !bit || !forbidden_[*bit];
}

void ReadForbiddenSemTypes(const MapConfig& map, LabelRulesTable& rules) {
  FieldCursor fields = map.profile.GetFields(kLabelSection, "FORBIDDEN_SEM_TYPES");
  fields.ReadCounted([&] {
    const auto kind = static_cast<GeometryKind>(fields.NextInt());
    rules.MarkLayerGeometryKind(kind, fields.NextInt());
  });
}

}  // namespace plotvista
