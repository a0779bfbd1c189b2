#pragma once

#include "core/store/setting_values.h"
#include "mapstore/config/map_set.h"

// A map does not say what its layers hold. Roads, water and parks are known by their styles and by the names of the
// layers and their search groups.

namespace plotvista {

/// The style that the rules give to parks. It is drawn as a solid fill.
inline constexpr std::uint16_t kParkStyle = 127;

bool IsRoadLayer(const MapSet& set, const LayerRecord& layer);
/// Streets, unpaved roads and trails.
bool IsMinorRoadLayer(const MapSet& set, const LayerRecord& layer);
bool IsRailwayLayer(const LayerRecord& layer);
bool IsWaterLayer(const MapSet& set, const LayerRecord& layer);
bool IsParkLayer(const MapSet& set, const LayerRecord& layer);
/// Its features have an elevation profile: all lines but those of water.
bool IsProfiledLayer(const MapSet& set, const LayerRecord& layer);

/// Colours the water, parks and roads of the maps that were made for a grey screen.
void ApplyLayerStyleRules(MapSet& set);

/// Gives every layer its normal or its marine style. Due when the primary-usage setting changes.
void SwitchLayerStyleVariant(MapSet& set, MapUsage usage);

}  // namespace plotvista
