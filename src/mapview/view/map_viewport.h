#pragma once

#include "mapview/render/map_image.h"

namespace plotvista {

/// The part of the map image that the screen shows. It scrolls over the image for as long as that reaches, and then
/// has the image drawn anew around it.
class MapViewport {
 public:
  /// The world outlives it.
  explicit MapViewport(MapWorld& world) : world_(world), image_(world) {}

  /// 260 rows of the screen above the data fields, 296 without them.
  Rect Window() const;
  /// Where on the screen a position is put that the map is centred on.
  Point GetViewPoint() const;
  bool HasDataFields() const { return dataFields_; }
  /// The view is to be centred again afterwards.
  void ResizeMapWindow(bool shown) { dataFields_ = shown; }

  Point ScreenToImage(Point screen) const { return screen + source_; }
  /// Nothing for a position that lies outside the map image.
  std::optional<Point> ToScreen(LatLon position) const;
  LatLon PositionAt(Point screen) const { return world_.ScreenToGeographic(ScreenToImage(screen)); }

  void PositionMapWindow(LatLon position);
  /// The window moves that far over the map.
  void MoveMapWindowSource(Point pixels);
  /// North then lies so many degrees clockwise from straight up.
  void RotateViewAboutPoint(double degrees, LatLon centre);
  void ZoomOneLevel(Zoom direction, LatLon centre);

  /// What the map shows has changed.
  void Invalidate() { stale_ = true; }
  /// Draws the overlays, and before them the map itself if that is needed.
  void RedrawMapImage(ImageExtent extent);
  void RedrawMapWindow(Painter& screen) const { image_.Canvas().PresentCanvasToScreen(screen, Window(), source_); }
  MapImage& Image() { return image_; }

 private:
  bool IsDrawnAt(Point source) const { return !stale_ && image_.DrawnRect().Contains(Window().Moved(source)); }
  void Recentre(LatLon position);

  MapWorld& world_;
  MapImage image_;
  Point source_;  ///< The pixel of the image in the screen's top left corner.
  bool dataFields_ = true;
  bool stale_ = true;
};

}  // namespace plotvista
