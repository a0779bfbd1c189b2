#pragma once

#include <functional>
#include <vector>

#include "shell/screens.h"

namespace plotvista {

/// A button with a waypoint icon, which keeps its white ground under the focus.
class WaypointIconButton : public KitTextButton {
 public:
  WaypointIconButton(Rect bounds, int icon, std::function<void()> action);

  void SetIcon(int icon);
  void Draw(Painter& painter) override;

 private:
  Surface picture_;
};

/// All icons in a grid, below the name of the one that has the focus.
class WaypointIconPicker : public TitledDialog {
 public:
  /// `onChoose` runs after the picker has closed.
  WaypointIconPicker(int currentIcon, const std::function<void(int)>& onChoose);

  bool OnKey(Key key) override;

 private:
  int Selection() const;

  std::vector<WaypointIconButton*> buttons_;
};

}  // namespace plotvista
