#include "navscreens/mapviews/map_screen.h"

#include "core/store/settings.h"

namespace plotvista {

MapScreen::MapScreen() { TheMapView().SetReferencePosition(std::nullopt); }

/// A map screen in front of this one has had lines of its own.
void MapScreen::OnFocusGained() { TheMapView().SetScreenLines(lines_); }

void MapScreen::SetLines(MapView::ScreenLines lines) {
  lines_ = std::move(lines);
  TheMapView().SetScreenLines(lines_);
}

void MapScreen::ShowPane(KitWidget& pane) {
  if (pane_) pane_->SetVisible(false);
  pane_ = &pane;
  pane.SetVisible(ReadSettings(setting::MapDataFieldsShown));
}

}  // namespace plotvista
