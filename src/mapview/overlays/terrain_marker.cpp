#include "mapview/overlays/terrain_marker.h"

#include "core/store/settings.h"
#include "mapview/overlays/overlay_geometry.h"

namespace plotvista {

std::optional<MapPaneMode> ShownProfile(const MapWorld& world) {
  const MapPaneMode mode = ReadSettings(setting::MapPaneMode);
  const bool chosen = mode == MapPaneMode::HorizontalProfile || mode == MapPaneMode::TerrainProjection;
  const bool possible = world.ReliefShadingActive() && ReadSettings(setting::MapDataFieldsShown) &&
                        ReadSettings(setting::MapOrientation) == MapOrientation::TrackUp;
  return chosen && possible ? std::optional(mode) : std::nullopt;
}

void DrawTerrainMarker(MapPainter& painter, const MapWorld& world, LatLon unit) {
  constexpr int kArm = 4;
  const std::optional<MapPaneMode> profile = ShownProfile(world);
  const Point base = world.GeographicToScreen(unit);
  if (!profile || !IsInMapArea(base, -kTerrainMarkerHeight)) return;

  const Point top = base - Point{0, kTerrainMarkerHeight};
  const int drop = profile == MapPaneMode::TerrainProjection ? kArm : 0;
  for (const Point end : {base, top + Point{-kArm, drop}, top + Point{kArm, drop}}) painter.InvertLine({top, end});
}

}  // namespace plotvista
