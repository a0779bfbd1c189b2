#pragma once

#include "shell/screens.h"

namespace plotvista {

/// The topics of the tips. Each opens its first tip, from where the user leafs on through all topics, round and round.
class TipsMenuScreen : public TitledDialog {
 public:
  TipsMenuScreen();
};

}  // namespace plotvista
