#pragma once

#include <utility>

#include "kit/controls/label.h"
#include "kit/desktop.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// A titled box that says what is going on, for as long as it lives: around work that keeps the main thread.
class WaitBox {
 public:
  WaitBox(Rect bounds, KitText title, KitText text)
      : box_(TheDesktop().Add<ListPopup>(bounds, std::move(title), TitleButton::None)) {
    box_.Add<KitLabel>(box_.Client(), std::move(text), TextStyle{.align = Align::Centre});
    TheDesktop().DrawNow();
  }
  ~WaitBox() { box_.Destroy(); }
  WaitBox(const WaitBox&) = delete;
  WaitBox& operator=(const WaitBox&) = delete;

 private:
  ListPopup& box_;
};

}  // namespace plotvista
