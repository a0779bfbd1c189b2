#pragma once

#include <functional>

#include "kit/drawing/painter.h"
#include "platform/display/display.h"

namespace plotvista {

/// At the normal step, colours are shown as they were drawn.
inline constexpr int kNormalContrast = 5;
inline constexpr int kHighestContrast = 16;

/// The kit's hold on the frame buffer. It remembers the texts of the latest picture.
class KitScreenDriver {
 public:
  explicit KitScreenDriver(Display& display) : display_(display) {}

  /// Starts a new picture, which EndDraw shows.
  Painter BeginDraw();
  void EndDraw();
  /// Changes a part of the present picture, and shows that at once: for a notice before long work. It does nothing
  /// while a new picture is being drawn.
  void DrawOver(Rect area, const std::function<void(Painter&)>& draw);

  /// From the next picture on; 0 to `kHighestContrast`.
  void SetContrast(int step);

  const std::vector<DrawnText>& Texts() const { return log_.Texts(); }

 private:
  void Show(Rect drawn);

  Display& display_;
  TextLog log_;
  int contrast_ = kNormalContrast;
  bool drawing_ = false;
};

}  // namespace plotvista
