#pragma once

#include <utility>

#include "kit/controls/label.h"
#include "kit/desktop.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// A box that says what is going on, for as long as it lives: around work that keeps the main thread.
class WaitBox {
 public:
  WaitBox(Rect bounds, KitText title, KitText text)
      : WaitBox(TheDesktop().Add<ListPopup>(bounds, std::move(title), TitleButton::None), std::move(text),
                TextStyle{.align = Align::Centre}) {}
  /// Without a title, in larger letters.
  WaitBox(Rect bounds, KitText text)
      : WaitBox(TheDesktop().Add<KitWindow>(bounds, Frame::Thick), std::move(text),
                TextStyle{.font = FontId::BArial16, .align = Align::Centre}) {}
  ~WaitBox() { box_.Destroy(); }
  WaitBox(const WaitBox&) = delete;
  WaitBox& operator=(const WaitBox&) = delete;

 private:
  WaitBox(KitWindow& box, KitText text, TextStyle style) : box_(box) {
    box_.Add<KitLabel>(box_.Client(), std::move(text), style);
    TheDesktop().DrawNow();
  }

  KitWindow& box_;
};

}  // namespace plotvista
