#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "mapstore/config/map_config.h"

namespace plotvista {

/// Layers by their numbers in the whole set.
using LayerOrder = std::vector<std::uint16_t>;

/// A map's stretch of the draw order, in the three parts that are drawn in turn.
struct DrawGroups {
  IndexRange ordinary;
  IndexRange symbols;
  IndexRange boxes;
};

/// The map's layers, the first drawn first.
LayerOrder ReadDrawOrder(const MapConfig& map);

/// Marks the map's symbol layers, and sorts its stretch of the set's `order` into groups. The layers' kinds must be
/// known. Nothing, with the order left alone, when a layer would fall into two groups.
std::optional<DrawGroups> ReadLayerOrder(const MapConfig& map, std::span<LayerRecord> layers, LayerOrder& order);

/// The order in which layers are asked what lies under the cursor: symbols first, later maps first, the topmost first.
/// `groups` has an element for each map.
LayerOrder ReadInspectionOrder(const MapConfigSet& maps, std::span<const DrawGroups> groups,
                               std::span<const LayerRecord> layers, const LayerOrder& drawOrder);

}  // namespace plotvista
