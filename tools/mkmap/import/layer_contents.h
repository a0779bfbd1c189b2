#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "tools/mkmap/encode/record_encoder.h"
#include "tools/mkmap/import/layer_table.h"

namespace plotvista::mkmap {

/// The map view fills no area of more than 5000 points, and clipping adds some.
inline constexpr std::size_t kMostFeaturePoints = 4000;

struct NamedFeature {
  MapFeature feature;
  std::string name;  ///< Windows-1252; may be empty.
};

/// The features of each of a table's layers.
using LayerContents = std::vector<std::vector<NamedFeature>>;

/// Nothing when there is no feature.
std::optional<UnitBox> BoundsOf(const LayerContents& contents);

/// Gives each source to the last layer that wants it in each group, and to the first kind of point of interest.
/// Lines of one name are joined and all are thinned by up to a unit, because a name is only written along a long
/// segment. Large lines and areas are cut, and those too small for the frame's units left out. The sea beside
/// coastlines is added as an area tagged natural=water.
LayerContents SortIntoLayers(std::span<const SourceFeature> sources, const LayerTable& table, const UnitFrame& frame);

}  // namespace plotvista::mkmap
