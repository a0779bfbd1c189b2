#pragma once

#include <vector>

#include "mapview/screens/map_widget.h"
#include "mapview/view/map_view.h"
#include "shell/screens.h"

namespace plotvista {

/// A screen that borrows the map, which must exist. However it is left, the map is as it was before.
class MapScreen : public PopupWindow {
 public:
  void OnFocusGained() override;
  void OnDestroy() override { TheMapView().RestoreView(saved_); }

 protected:
  MapScreen();

  MapWidget& Map() const { return map_; }
  /// What this screen has on the map.
  const std::vector<LatLon>& Path() const { return lines_.path; }
  void SetLines(MapView::ScreenLines lines);
  /// Puts a child below the map in place of the one before. It shows while the map's data fields do.
  void ShowPane(KitWidget& pane);

 private:
  MapView::State saved_ = TheMapView().SaveView();
  MapWidget& map_ = Add<MapWidget>();
  KitWidget* pane_ = nullptr;
  MapView::ScreenLines lines_;
};

}  // namespace plotvista
