#pragma once

#include "forms/form_screen.h"

namespace plotvista {

/// The way to every setting. A change holds at once, and is saved when the menu is left.
class SetupMenuScreen : public FormScreen {
 public:
  SetupMenuScreen();

  void OnDestroy() override;
};

}  // namespace plotvista
