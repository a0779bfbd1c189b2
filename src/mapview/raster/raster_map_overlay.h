#pragma once

#include <optional>

#include "base/singleton.h"
#include "mapview/raster/raster_map.h"

namespace plotvista {

/// The one raster map that lies on the vector map, under the track and the waypoints. Main thread only.
class RasterMapOverlay : public Singleton<RasterMapOverlay> {
 public:
  /// Enters itself in the `MapPlugins`, which outlive it. No raster is open yet.
  RasterMapOverlay();
  ~RasterMapOverlay();

  /// Shows this raster, or none, in place of the one before.
  void Show(std::optional<RasterMap> raster);
  /// Null while none is open.
  const RasterMap* Raster() const { return raster_ ? &*raster_ : nullptr; }
  /// Due at each refresh: shows what could not be read and now can be.
  void Recover();

 private:
  std::optional<RasterMap> raster_;
};

/// Shows the raster map that the settings name, if any. After a failure, of which the user is told, the map has none.
Result<void> OpenRasterMapFromSettings();

}  // namespace plotvista
