#pragma once

#include <optional>

#include "mapview/geometry/view_transform.h"
#include "mapview/gfx/map_painter.h"

namespace plotvista {

class StreetNamePlacer;

/// The terrain of a map set, as far as the world and the renderer need it.
class MapRelief {
 public:
  virtual ~MapRelief() = default;

  /// Called after the view has been moved or zoomed.
  virtual void PrepareForZoom(const ViewTransform& view, int zoomLevel) = 0;
  /// Draws the contours within `rect`, before any feature, and offers their heights to `labels`.
  virtual void Draw(MapPainter& painter, const ViewTransform& view, Rect rect, StreetNamePlacer& labels) = 0;
  /// Whether the last drawing found terrain in the view.
  virtual bool IsShown() const = 0;
  /// Metres, from the terrain of the present zoom level; nothing where that has no data.
  virtual std::optional<float> ElevationAt(MapPoint world) = 0;
  /// Whole metres from the finest terrain, wherever the view is.
  virtual std::optional<int> SampleReliefElevation(MapPoint world) = 0;
};

}  // namespace plotvista
