#include "mapview/view/map_objects.h"

#include "base/text.h"
#include "mapview/gfx/draw_styles.h"

namespace plotvista {
namespace {

constexpr int kReach = 4;
constexpr int kReachOfPoints = 8;

bool IsInspected(const MapWorld& world, const LayerRecord& layer) {
  if (layer.kind == GeometryKind::Box || !layer.enabled || !layer.visible) return false;
  // Among contours, an area that is not filled would only keep the user from reading the elevation.
  return layer.kind != GeometryKind::Area || !world.ReliefShadingActive() || layer.current.style == area_style::Solid;
}

std::optional<MapObject> ReadObject(MapWorld& world, std::size_t layer, const FeatureReader& feature) {
  SearchDatabase& search = world.Set().search;
  if (!world.PassesLevelFilter(feature) || !search.IsPoiObjectShown(layer, feature)) return std::nullopt;
  const std::string name(Trim(search.ReadFeatureName(layer, feature).value_or("")));
  if (name.empty()) return std::nullopt;

  MapObject object{name, layer, feature.Kind(), feature.Address(), std::nullopt};
  if (object.kind == GeometryKind::Point || object.kind == GeometryKind::Poi) {
    object.position = ToPosition(CentreOf(feature.GetBoxExtent()));
  }
  return object;
}

/// False as soon as `take` wants no more.
bool VisitLayer(MapWorld& world, std::size_t layer, const MapRect& box, const TakeObject& take) {
  MapDatabase* const database = world.Set().databases->GetDatabase(layer);
  if (!database || !database->BeginQuery(box, QueryMode::At)) return true;
  while (const FeatureReader* const feature = database->NextFeature()) {
    const std::optional<MapObject> object = ReadObject(world, layer, *feature);
    if (!object || take(*object)) continue;
    database->EndQuery();
    return false;
  }
  return true;
}

}  // namespace

void VisitObjectsAt(MapWorld& world, Point pixel, int margin, const TakeObject& take) {
  for (const std::size_t number : world.Set().inspectionOrder) {
    const LayerRecord& layer = world.Set().layers[number];
    if (!IsInspected(world, layer)) continue;
    const int reach = layer.kind == GeometryKind::Point ? kReachOfPoints : margin + kReach;
    if (!VisitLayer(world, number, world.View().ScreenRectToWorldBox(Rect::At(pixel, 1, 1).Inset(-reach)), take))
      return;
  }
}

}  // namespace plotvista
