#pragma once

#include "forms/form_screen.h"

namespace plotvista {

/// The four ways to start RTK afresh. Each leads to a screen that waits for the fixed solution.
class RtkInitPopup : public FormScreen {
 public:
  RtkInitPopup();

 private:
  /// `request` is one of the operations of rtk_initialisation.h.
  void Initialise(TextId method, const std::function<void()>& request);
  void InitialiseAtKnownPoint();
};

/// The one under way, as when it is cancelled. False without one.
bool AbandonRtkInitialisation();

}  // namespace plotvista
