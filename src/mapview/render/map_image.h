#pragma once

#include <functional>
#include <map>

#include "mapview/gfx/map_canvas.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// What is drawn on top of the vector map, the lowest first.
enum class OverlayLayer { Raster, Track, Route, Waypoints, RouteWaypoints, Path, TerrainMarker, JobFeatures };

/// How much of the image is filled with features and labels.
enum class ImageExtent {
  Full,
  Narrow,  ///< For following the position in Track Up, when the margins never come into sight.
};

/// The picture of the world's view: the vector map, and the overlays on it. Main thread only.
class MapImage {
 public:
  using DrawOverlay = std::function<void(MapCanvas&, const MapWorld&)>;

  /// The world outlives the image.
  explicit MapImage(MapWorld& world) : world_(world) {}

  MapCanvas& Canvas() { return canvas_; }
  const MapCanvas& Canvas() const { return canvas_; }

  /// An empty function removes the overlay.
  void SetOverlay(OverlayLayer layer, DrawOverlay draw) { overlays_[layer] = std::move(draw); }

  /// Draws the vector map and its labels afresh, and always to the end. Whatever else was on the canvas is gone, and
  /// pixels that were worked out for an earlier view no longer hold.
  void RebuildMapImage(ImageExtent extent = ImageExtent::Full);

  /// Draws the overlays once for each rebuilt image, and says whether it did so now. They wait while nothing is
  /// requested, or only a zoom step, or a full redraw.
  bool DrawMapOverlays();

 private:
  MapWorld& world_;
  MapCanvas canvas_;
  std::map<OverlayLayer, DrawOverlay> overlays_;
  bool overlaysDue_ = false;
};

}  // namespace plotvista
