#pragma once

#include <vector>

#include "kit/kit_text.h"
#include "kit/widget.h"

namespace plotvista {

/// A value under its caption. Both are read at each drawing.
struct StatusField {
  KitText caption;
  KitText value;
  FontId font = FontId::BArial16;
};

/// Fields that share the width of the screen evenly.
using StatusRow = std::vector<StatusField>;

/// A grid of values to watch. It takes the top of `area`, as much as its rows need.
class StatusPanel : public KitWidget {
 public:
  StatusPanel(Rect area, std::vector<StatusRow> rows);

  void Draw(Painter& painter) override;

 private:
  std::vector<StatusRow> rows_;
};

}  // namespace plotvista
