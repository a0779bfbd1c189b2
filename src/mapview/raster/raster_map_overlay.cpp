#include "mapview/raster/raster_map_overlay.h"

#include "core/store/settings.h"
#include "mapview/view/map_plugins.h"
#include "mapview/view/map_view.h"
#include "mapview/world/redraw_requests.h"
#include "platform/files/unreadable_files.h"

namespace plotvista {

RasterMapOverlay::RasterMapOverlay() {
  TheMapPlugins().drawRasterOverlay = [this](MapPainter& painter, const MapWorld& world) {
    if (raster_) raster_->Draw(painter, world.View(), [] { TheMapView().ShowLoadingText(); });
  };
}

RasterMapOverlay::~RasterMapOverlay() { TheMapPlugins().drawRasterOverlay = nullptr; }

void RasterMapOverlay::Show(std::optional<RasterMap> raster) {
  raster_.reset();  // As a whole: assignment would release its projection after the context that this belongs to.
  raster_ = std::move(raster);
  RequestMapRedraw(MapRequest::Content);
}

void RasterMapOverlay::Recover() {
  if (raster_ && raster_->Recover()) RequestMapRedraw(MapRequest::Content);
}

Result<void> OpenRasterMapFromSettings() {
  RasterMapOverlay& overlay = RasterMapOverlay::Instance();
  overlay.Show(std::nullopt);
  const std::string name = ReadSettings(setting::RasterMapName);
  if (name.empty()) return {};
  Result<RasterMap> raster = RasterMap::Open(name, static_cast<Volume>(ReadSettings(setting::RasterMapVolume)));
  if (!raster) {
    ReportUnreadableFile(name);
    return Failure{"cannot use the raster map " + name + ": " + raster.Error().message};
  }
  overlay.Show(std::move(*raster));
  return {};
}

}  // namespace plotvista
