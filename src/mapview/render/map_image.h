#pragma once

#include <functional>
#include <map>

#include "mapview/gfx/map_canvas.h"
#include "mapview/world/map_world.h"

namespace plotvista {

/// What is drawn on top of the vector map, the lowest first.
enum class OverlayLayer { Raster, Track, Route, Waypoints, Path, TerrainMarker, JobFeatures };

/// How much of the image is filled with features and labels.
enum class ImageExtent {
  Full,
  Narrow,  ///< For following the position in Track Up, when the margins never come into sight.
};

/// The picture of the world's view: the vector map, and the overlays on it. Main thread only.
class MapImage {
 public:
  using DrawOverlay = std::function<void(MapPainter&, const MapWorld&)>;

  /// The world outlives the image.
  explicit MapImage(MapWorld& world) : world_(world) {}

  const MapCanvas& Canvas() const { return canvas_; }

  /// An empty function removes the overlay.
  void SetOverlay(OverlayLayer layer, DrawOverlay draw) { overlays_[layer] = std::move(draw); }

  /// Draws the vector map, its labels and the raster afresh. Whatever else was on the canvas is gone, and
  /// pixels that were worked out for an earlier view no longer hold.
  void RebuildMapImage(ImageExtent extent = ImageExtent::Full);

  /// The part that the last rebuild filled.
  Rect DrawnRect() const { return drawnRect_; }

  /// Replaces the overlays above the raster by their present state, which costs far less than a rebuild.
  void DrawMapOverlays();

 private:
  MapWorld& world_;
  MapCanvas canvas_;
  std::map<OverlayLayer, DrawOverlay> overlays_;
  MapCanvas withoutOverlays_;
  Rect drawnRect_;
};

}  // namespace plotvista
