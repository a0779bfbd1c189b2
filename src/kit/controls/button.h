#pragma once

#include "kit/controls/label.h"

namespace plotvista {

/// Clicked by a tap or by Enter. It shows a text, a picture (`SetBitmap`) or both.
class KitTextButton : public KitLabel {
 public:
  KitTextButton(Rect bounds, KitText text, std::function<void()> action);

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;
  bool OnTap(Point point) override;

 private:
  std::function<void()> action_;
};

}  // namespace plotvista
