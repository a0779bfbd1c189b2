#include "mapstore/config/layer_order.h"

#include <algorithm>
#include <iterator>

namespace plotvista {
namespace {

/// Anything but a permutation of the layers is ignored.
void AppendDrawOrder(const ProfileFile& profile, IndexRange layers, LayerOrder& order) {
  LayerOrder natural;
  std::ranges::copy(layers.Indexes(), std::back_inserter(natural));
  LayerOrder given;
  for (FieldCursor fields = profile.GetFields("LAYERS", "ORDERDRAW"); given.size() < layers.count && !fields.AtEnd();) {
    const int number = fields.NextInt();
    if (!layers.HasOffset(number)) break;
    given.push_back(static_cast<std::uint16_t>(layers.first + number));
  }
  const LayerOrder& chosen = std::ranges::is_permutation(given, natural) ? given : natural;
  order.insert(order.end(), chosen.begin(), chosen.end());
}

void AppendReversed(const LayerOrder& drawOrder, IndexRange positions, LayerOrder& result) {
  std::ranges::reverse_copy(std::span(drawOrder).subspan(positions.first, positions.count), std::back_inserter(result));
}

LayerOrder ReadInspectionList(const MapConfig& map, const DrawGroups& groups, const LayerOrder& drawOrder) {
  LayerOrder list;
  if (map.profile.GetString("LAYERS", "TOT_INSP_ORDER").empty()) {
    AppendReversed(drawOrder, groups.ordinary, list);
  } else {
    std::ranges::copy(map.ReadLayerList("LAYERS", "TOT_INSP_ORDER"), std::back_inserter(list));
  }
  for (const std::size_t symbolLayer : map.ReadLayerList("LAYERS", "S_LAYS")) std::erase(list, symbolLayer);
  return list;
}

}  // namespace

LayerOrder ReadDrawOrder(const MapConfig& map) {
  LayerOrder order;
  AppendDrawOrder(map.profile, map.OwnLayers(), order);
  AppendDrawOrder(map.poiProfile, map.poiLayers, order);
  return order;
}

std::optional<DrawGroups> ReadLayerOrder(const MapConfig& map, std::span<LayerRecord> layers, LayerOrder& order) {
  for (const std::size_t layer : map.ReadLayerList("LAYERS", "S_LAYS")) layers[layer].isSymbolLayer = true;
  for (const std::size_t layer : map.layers.Indexes()) {
    if (layers[layer].kind == GeometryKind::Poi) layers[layer].isSymbolLayer = true;
  }

  const auto isSymbol = [&](std::size_t layer) { return layers[layer].isSymbolLayer; };
  const auto isBox = [&](std::size_t layer) { return layers[layer].kind == GeometryKind::Box; };
  const std::span stretch = std::span(order).subspan(map.layers.first, map.layers.count);
  if (std::ranges::any_of(stretch, [&](std::size_t layer) { return isSymbol(layer) && isBox(layer); })) {
    return std::nullopt;
  }
  std::ranges::stable_sort(stretch, {}, [&](std::size_t layer) { return std::pair(isBox(layer), isSymbol(layer)); });

  const std::size_t symbols = std::ranges::count_if(stretch, isSymbol);
  const std::size_t boxes = std::ranges::count_if(stretch, isBox);
  const IndexRange ordinary{map.layers.first, map.layers.count - symbols - boxes};
  return DrawGroups{ordinary, {ordinary.End(), symbols}, {ordinary.End() + symbols, boxes}};
}

LayerOrder ReadInspectionOrder(const MapConfigSet& maps, std::span<const DrawGroups> groups,
                               std::span<const LayerRecord> layers, const LayerOrder& drawOrder) {
  LayerOrder order;
  for (const DrawGroups& group : groups | std::views::reverse) AppendReversed(drawOrder, group.symbols, order);
  for (const MapConfig& map : maps | std::views::reverse) {
    std::ranges::copy(ReadInspectionList(map, groups[map.mapIndex], drawOrder), std::back_inserter(order));
  }
  if (order.size() <= layers.size()) return order;

  order.assign(drawOrder.rbegin(), drawOrder.rend());
  std::erase_if(order, [&](std::size_t layer) { return layers[layer].kind == GeometryKind::Box; });
  return order;
}

}  // namespace plotvista
