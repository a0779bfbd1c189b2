#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "mapstore/vector/shape_readers.h"
#include "mapview/geometry/grid_projection.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// A corner of an area's ring.
struct RingVertex {
  Point pixel;
  bool edgeVisible = true;  ///< Of the edge that starts here.
};

/// One layer as it is seen in the present view: its records, and the way from its vertices to pixels. In a wide view,
/// vertices that lie within a pixel of the one before are passed over.
class LayerView {
 public:
  LayerView(MapWorld& world, std::size_t number);

  MapWorld& World() const { return world_; }
  MapSet& Set() const { return world_.Set(); }
  std::size_t Number() const { return number_; }
  const LayerRecord& Layer() const { return Set().layers[number_]; }
  const MapInfo& Map() const { return Set().maps[Layer().mapIndex]; }

  /// The class by which a feature is styled and labelled; 0 in a layer without a search group.
  int ClassOf(const FeatureReader& feature) const { return Layer().searchGroup < 0 ? 0 : feature.Subtype(); }

  Point ToScreen(UnitPoint point) const { return projection_.FixedToScreen(point); }
  Rect FeatureBoxToScreen(const FeatureReader& feature) const {
    return projection_.FixedRectToScreenBox(feature.Box());
  }
  /// Replaces `pixels` by at least one, of which no two in a row are the same.
  void ProjectLine(std::span<const UnitPoint> points, std::vector<Point>& pixels) const;
  /// Replaces `vertices`. The last of them is joined to the first.
  void ProjectRing(const AreaRing& ring, std::vector<RingVertex>& vertices) const;

 private:
  bool WithinPixels(UnitPoint a, UnitPoint b, int pixels) const;

  MapWorld& world_;
  std::size_t number_;
  GridProjection projection_;
  /// Both 0 when the view is too close for thinning.
  std::int64_t unitsPerPixelX_ = 0;
  std::int64_t unitsPerPixelY_ = 0;
};

}  // namespace plotvista
