#pragma once

#include "kit/drawing/painter.h"
#include "platform/display/display.h"

namespace plotvista {

/// The kit's hold on the frame buffer. It remembers the texts of the latest picture.
class KitScreenDriver {
 public:
  explicit KitScreenDriver(Display& display) : display_(display) {}

  /// Starts a new picture, which EndDraw shows.
  Painter BeginDraw() {
    log_ = {};
    return Painter(display_.Frame(), &log_);
  }
  void EndDraw() { display_.Present(); }

  const std::vector<DrawnText>& Texts() const { return log_.Texts(); }

 private:
  Display& display_;
  TextLog log_;
};

}  // namespace plotvista
