#pragma once

#include <array>
#include <bitset>
#include <vector>

#include "base/result.h"
#include "mapstore/config/map_config.h"

namespace plotvista {

/// An additional map whose first layer is shown up to this level at detail step 0 is taken for a sea chart, and gets
/// fixed level ranges in place of its own.
inline constexpr int kChartMarkerLevel = 5;

struct MapLayers {
  std::vector<LayerRecord> layers;
  bool greyOnly = true;
  bool hasOwnColours = false;  ///< An additional map that is not a sea chart.
};

/// All that a map's configuration says of its layers. Fails when a layer has no line.
Result<MapLayers> ReadLayerColours(const MapConfig& map);

/// The classes of points, areas and lines that get no label.
class LabelRulesTable {
 public:
  /// Both ignore other kinds, and classes outside 0 to 127.
  void MarkLayerGeometryKind(GeometryKind kind, int featureClass);
  bool IsLayerLabelled(GeometryKind kind, int featureClass) const;

 private:
  static constexpr int kClasses = 128;
  static constexpr int kKinds = 3;

  static std::optional<std::size_t> BitOf(GeometryKind kind, int featureClass);

  std::bitset<kKinds * kClasses> forbidden_;
};

void ReadForbiddenSemTypes(const MapConfig& map, LabelRulesTable& rules);

}  // namespace plotvista
