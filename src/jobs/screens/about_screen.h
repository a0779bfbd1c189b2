#pragma once

#include "shell/screens.h"

namespace plotvista {

/// The product and its version, the maps in use, and how much of each store is still free.
class AboutScreen : public TitledDialog {
 public:
  AboutScreen();

 private:
  void AddMaps();
  void AddFreeShares();

  void AddHeading(TextId text);
  void AddLine(KitText text);
  void AddShare(TextId store, int percentFree);

  Rect room_;
};

}  // namespace plotvista
