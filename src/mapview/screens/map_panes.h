#pragma once

#include <array>

#include "kit/kit_text.h"
#include "shell/controls/page_header.h"

// The panes below the map. Each fills kMapPaneRect and shows what is so at the time of drawing.

namespace plotvista {

/// Two lines of text.
class MapTextPane : public KitWidget {
 public:
  MapTextPane(KitText first, KitText second, TextStyle style = {.font = FontId::BArial15, .align = Align::Centre});
};

/// What is under the cursor, above its bearing and distance.
class MapPositionPane : public MapTextPane {
 public:
  MapPositionPane();
};

/// The names of the street ahead and of the one that crosses it.
class StreetInfoPane : public MapTextPane {
 public:
  StreetInfoPane();
};

/// The two data fields of the user's choice.
class MapDataFieldsPane : public KitWidget {
 public:
  MapDataFieldsPane();

  /// While it is being edited, Enter changes the left and the right field in turn. Esc ends it.
  void SetDataFieldEditing(bool editing);
  bool IsEditing() const { return editing_; }

  bool OnKey(Key key) override;
  void OnRenew() override { NameFields(); }
  void OnFocusGained() override { NameFields(); }

 private:
  void NameFields();

  std::array<PageHeader*, 2> fields_{};
  bool editing_ = false;
};

}  // namespace plotvista
