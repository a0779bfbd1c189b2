#pragma once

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
  Painter BeginDraw() {
    log_ = {};
    return Painter(display_.Frame(), &log_);
  }
  void EndDraw();

  /// From the next picture on; 0 to `kHighestContrast`.
  void SetContrast(int step);

  const std::vector<DrawnText>& Texts() const { return log_.Texts(); }

 private:
  Display& display_;
  TextLog log_;
  int contrast_ = kNormalContrast;
};

}  // namespace plotvista
