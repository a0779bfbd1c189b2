#include "mapview/view/cursor_info.h"

#include <algorithm>

#include "base/text.h"
#include "core/store/waypoint_store.h"
#include "core/values/lengths.h"
#include "mapview/overlays/waypoint_overlay.h"
#include "mapview/view/map_plugins.h"
#include "mapview/world/layer_styles.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::size_t kMostNames = 2;
constexpr std::size_t kMostObjects = 5;
constexpr std::size_t kLongestText = 40;
/// In pixels: a fix is not placed as exactly as the cursor.
constexpr int kMarginAhead = 2;

bool CanBeProfiled(const MapWorld& world, const MapObject& object) {
  return world.ReliefShadingActive() && IsProfiledLayer(world.Set(), world.Set().layers[object.layer]);
}

void AddName(const MapObject& object, CursorInfo& info) {
  if (info.names.size() == kMostNames || std::ranges::count(info.names, object.name) > 0) return;
  info.names.insert(object.position ? info.names.begin() : info.names.end(), object.name);
  if (object.position) info.pointObject = object.position;
}

/// Each name comes once, except those of points of interest.
void AddObject(const MapObject& object, std::vector<MapObject>& objects) {
  if (objects.size() == kMostObjects) return;
  if (object.kind == GeometryKind::Poi || !std::ranges::count(objects, object.name, &MapObject::name)) {
    objects.push_back(object);
  }
}

CursorInfo FindStreetNamesAt(MapWorld& world, Point pixel, int margin, const std::optional<MapObject>& lastRoad) {
  CursorInfo info;
  VisitObjectsAt(world, pixel, margin, [&](const MapObject& object) {
    AddName(object, info);
    AddObject(object, info.objects);
    return info.names.size() < kMostNames || info.objects.size() < kMostObjects;
  });
  if (info.objects.empty()) return info;
  info.profileObject = CanBeProfiled(world, info.objects.front()) ? info.objects.front() : lastRoad;
  return info;
}

}  // namespace

std::string CursorInfo::Text() const {
  if (elevation) {
    return std::string(plotvista::Text(TextId::Elevation)) + ' ' + std::string(Trim(FormatAltitude(*elevation)));
  }
  std::string text;
  for (const std::string& name : names) text += (text.empty() ? "" : " / ") + name;
  return text.substr(0, kLongestText);
}

CursorInfo InspectUnderCursor(MapWorld& world, Point pixel, const std::optional<MapObject>& lastRoad) {
  CursorInfo info = FindStreetNamesAt(world, pixel, 0, lastRoad);
  info.waypoints = PickWaypointIcons(world, pixel);
  if (!info.waypoints.empty() && !info.profileObject && !info.pointObject) {
    if (const auto name = GetWaypointName(info.waypoints.front())) info.names = {std::string(TrimRight(name->View()))};
  }
  const auto& selectJobFeature = TheMapPlugins().selectJobFeature;
  if (const auto feature = selectJobFeature ? selectJobFeature(world, pixel) : std::nullopt) {
    info.names = {feature->type};
    info.pointObject = feature->position;
    // A road or an area is no place to go to, but a waypoint on it is.
    if (feature->position) info.waypoints.clear();
    info.onJobFeature = true;
  }
  if (info.names.empty()) info.elevation = ReliefElevationAtPixel(world, pixel);
  return info;
}

CursorInfo InspectAhead(MapWorld& world, LatLon position, const std::optional<MapObject>& lastRoad) {
  return FindStreetNamesAt(world, world.GeographicToScreen(position), kMarginAhead, lastRoad);
}

std::optional<float> ReliefElevationAtPixel(const MapWorld& world, Point pixel) {
  if (!world.ReliefShadingActive()) return std::nullopt;
  return world.Relief()->ElevationAt(world.View().ScreenToWorld(pixel));
}

}  // namespace plotvista
