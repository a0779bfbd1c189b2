#pragma once

#include <functional>
#include <string>

#include "kit/widget.h"
#include "mapview/view/map_view.h"

namespace plotvista {

/// Where a map screen has its pane while the data fields are shown. Without them, the map needs most of that room.
inline constexpr Rect kMapPaneRect{0, 260, 239, 319};

/// Shows the `MapView`, which must exist. Add it to a screen first, and the panes after it. It takes the focus, and
/// with that the zoom keys and the keys that move the cursor; the pen places the cursor. Without data fields it has a
/// strip below it that tells what is under the cursor.
class MapWidget : public KitWidget {
 public:
  MapWidget();

  /// After the user has moved the cursor.
  std::function<void()> onCursorMoved;
  /// After that, after a zoom and after each refresh: the time to choose the panes.
  std::function<void()> onUpdate;

  /// A text beside the scale bar, while the data fields are shown; empty for none.
  void SetScaleNote(std::string note) { scaleNote_ = std::move(note); }

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;
  bool OnTap(Point point) override;
  void OnRenew() override;
  void OnFocusGained() override { OnRenew(); }

 private:
  void CursorMoved();
  void Updated();
  void UpdateScaleAndPanes(Painter& painter) const;
  void DrawCursorStrip(Painter& painter) const;

  MapView& view_ = TheMapView();
  std::string scaleNote_;
};

/// The cursor's bearing and distance from the reference position, with three blanks between them.
std::string FormatLegText();

}  // namespace plotvista
