#pragma once

#include "kit/controls/label.h"

namespace plotvista {

/// Clicked by a tap or by Enter. It then runs its action or, without one, sends the signal Clicked with its id.
class KitTextButton : public KitLabel {
 public:
  KitTextButton(Rect bounds, KitText text, std::function<void()> action);
  KitTextButton(Rect bounds, KitText text, int id);

  virtual void Click();

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;
  bool OnTap(Point point) override;

 private:
  std::function<void()> action_;
};

class KitBitmapButton : public KitTextButton {
 public:
  template <typename ActionOrId>
  KitBitmapButton(Rect bounds, Surface bitmap, ActionOrId actionOrId)
      : KitTextButton(bounds, {}, std::move(actionOrId)) {
    SetBitmap(std::move(bitmap));
  }
};

/// A click toggles it. It then calls `onChange` or, without that, sends the signal SelectionChanged.
class KitCheckBox : public KitTextButton {
 public:
  KitCheckBox(Rect bounds, KitText text, bool checked = false, std::function<void(bool)> onChange = {});

  bool IsChecked() const { return checked_; }
  void SetChecked(bool checked) { checked_ = checked; }

  void Click() override;
  void Draw(Painter& painter) override;

 private:
  bool checked_;
  std::function<void(bool)> onChange_;
};

}  // namespace plotvista
