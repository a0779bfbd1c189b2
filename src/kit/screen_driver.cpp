#include "kit/screen_driver.h"

#include <algorithm>

namespace plotvista {
namespace {

constexpr int kPercentPerContrastStep = 8;

void StretchAboutGrey(Surface& picture, Rect area, int percent) {
  constexpr int kMidGrey = 128;
  const auto stretch = [percent](int level) {
    return std::clamp(kMidGrey + (level - kMidGrey) * percent / 100, 0, 255);
  };
  for (int y = area.top; y <= area.bottom; ++y) {
    for (Colour& pixel : picture.Row(y).subspan(area.left, area.Width()))
      pixel = Colour::Rgb(stretch(pixel.Red()), stretch(pixel.Green()), stretch(pixel.Blue()));
  }
}

}  // namespace

Painter KitScreenDriver::BeginDraw() {
  log_ = {};
  drawing_ = true;
  return Painter(display_.Frame(), &log_);
}

void KitScreenDriver::EndDraw() {
  drawing_ = false;
  Show(kScreenRect);
}

void KitScreenDriver::DrawOver(Rect area, const std::function<void(Painter&)>& draw) {
  if (drawing_) return;
  Painter painter = Painter(display_.Frame(), &log_).Clipped(area);
  draw(painter);
  Show(painter.Clip());
}

void KitScreenDriver::Show(Rect drawn) {
  if (contrast_ != kNormalContrast) {
    StretchAboutGrey(display_.Frame(), drawn, 100 + (contrast_ - kNormalContrast) * kPercentPerContrastStep);
  }
  display_.Present();
}

void KitScreenDriver::SetContrast(int step) { contrast_ = std::clamp(step, 0, kHighestContrast); }

}  // namespace plotvista
