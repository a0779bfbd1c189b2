#pragma once

#include <functional>

#include "shell/screens.h"

namespace plotvista {

/// A short list of things to do. It closes before it acts, so that the action finds the screen below in front.
class ActionListPopup : public ListPopup {
 public:
  ActionListPopup(Rect bounds, KitText title) : ListPopup(bounds, std::move(title)), list_(AddList()) {}

  void Offer(KitText text, std::function<void()> action) {
    list_.AddToEnd(std::move(text), [this, action = std::move(action)] {
      Destroy();
      action();
    });
  }

 private:
  KitVerticalList& list_;
};

}  // namespace plotvista
