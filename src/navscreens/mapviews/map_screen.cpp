#include "navscreens/mapviews/map_screen.h"

#include "core/store/settings.h"

namespace plotvista {

MapScreen::MapScreen() { TheMapView().SetReferencePosition(std::nullopt); }

/// A map screen in front of this one has had a line of its own.
void MapScreen::OnFocusGained() { TheMapView().SetPath(path_); }

void MapScreen::SetPath(std::vector<LatLon> path) {
  path_ = std::move(path);
  TheMapView().SetPath(path_);
}

void MapScreen::ShowPane(KitWidget& pane) {
  if (pane_) pane_->SetVisible(false);
  pane_ = &pane;
  pane.SetVisible(ReadSettings(setting::MapDataFieldsShown));
}

}  // namespace plotvista
