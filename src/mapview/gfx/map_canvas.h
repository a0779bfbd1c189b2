#pragma once

#include "mapview/geometry/view_transform.h"
#include "mapview/gfx/map_painter.h"

namespace plotvista {

/// The map image. It is larger than the screen, so that a page can pan by showing another part of it.
class MapCanvas {
 public:
  MapCanvas() : image_(kMapImageRect.Width(), kMapImageRect.Height(), colour::White) {}

  /// Starts a new picture.
  void FillDrawTarget(Colour background) { Painter(image_).FillRect(kMapImageRect, background); }

  MapPainter Paint(Rect clip = kMapImageRect) { return MapPainter(Painter(image_).Clipped(clip)); }
  const Surface& Image() const { return image_; }

  /// Fills `window` of the screen with the part of the image that begins at `source`.
  void PresentCanvasToScreen(Painter& screen, Rect window, Point source) const {
    screen.DrawSurface(window.TopLeft(), image_, Rect::At(source, window.Width(), window.Height()));
  }

 private:
  Surface image_;
};

}  // namespace plotvista
