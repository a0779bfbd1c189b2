#pragma once

#include <map>
#include <optional>
#include <vector>

#include "mapstore/vector/point_readers.h"
#include "mapview/gfx/draw_styles.h"
#include "mapview/render/feature_labels.h"
#include "mapview/render/layer_view.h"

namespace plotvista {

/// Draws the features of one layer in its style, and offers their names as labels.
class LayerPainter {
 public:
  /// All three outlive it.
  LayerPainter(const LayerView& view, MapPainter& painter, FeatureLabels& labels);

  void Draw(const FeatureReader& feature);

 private:
  void DrawPointFeature(const PointFeatureReader& point);
  void DrawPoiFeature(const PoiFeatureReader& poi);
  void DrawTextFeature(const BoxFeatureReader& box);
  void DrawLineFeature(const LineFeatureReader& line);
  void DrawAreaFeature(const AreaFeatureReader& area);

  /// The layer's own style, or the one that `table` has for the feature's class.
  DrawStyle StyleOf(const FeatureReader& feature, const StyleRangeTable& table, int fallback) const;
  const Surface* SelectPointSymbol(int style);
  AreaFill SelectAreaFill(const AreaFeatureReader& area) const;
  void DrawOutline(const AreaRing& ring, const CasedPen& pen);

  const LayerView& view_;
  MapPainter& painter_;
  FeatureLabels& labels_;
  /// A park is only outlined, so that the contours show through.
  bool isParkUnderRelief_;
  std::map<int, std::optional<Surface>> mapIcons_;

  // Kept from one feature to the next for their memory.
  std::vector<Point> pixels_;
  std::vector<RingVertex> vertices_;
  RingList rings_;
};

}  // namespace plotvista
