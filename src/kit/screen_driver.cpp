#include "kit/screen_driver.h"

#include <algorithm>

namespace plotvista {
namespace {

constexpr int kPercentPerContrastStep = 8;

void StretchAboutGrey(Surface& picture, int percent) {
  constexpr int kMidGrey = 128;
  const auto stretch = [percent](int level) {
    return std::clamp(kMidGrey + (level - kMidGrey) * percent / 100, 0, 255);
  };
  for (int y = 0; y < picture.Height(); ++y) {
    for (Colour& pixel : picture.Row(y))
      pixel = Colour::Rgb(stretch(pixel.Red()), stretch(pixel.Green()), stretch(pixel.Blue()));
  }
}

}  // namespace

void KitScreenDriver::EndDraw() {
  if (contrast_ != kNormalContrast) {
    StretchAboutGrey(display_.Frame(), 100 + (contrast_ - kNormalContrast) * kPercentPerContrastStep);
  }
  display_.Present();
}

void KitScreenDriver::SetContrast(int step) { contrast_ = std::clamp(step, 0, kHighestContrast); }

}  // namespace plotvista
