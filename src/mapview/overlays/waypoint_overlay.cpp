#include "mapview/overlays/waypoint_overlay.h"

#include <algorithm>
#include <ranges>

#include "base/text.h"
#include "core/geodesy/great_circle.h"
#include "core/navigate/track_back.h"
#include "core/store/route_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "mapview/art/icon_pictures.h"
#include "mapview/gfx/draw_styles.h"
#include "mapview/overlays/overlay_geometry.h"

namespace plotvista {
namespace {

constexpr int kNameAboveIcon = 17;
constexpr int kPickRadius = 4;
constexpr std::size_t kMostPicked = 3;

std::vector<int> SlotsInDrawingOrder(std::optional<int> route) {
  std::vector<int> slots = GetSortedWaypointList();
  if (IsTrackBackActive()) slots.push_back(kTrackBackEndSlot);
  if (route) {
    std::ranges::stable_partition(slots, [&](int slot) { return (GetWaypointUse(slot) & UsedByRoute(*route)) == 0; });
  }
  return slots;
}

void DrawName(MapPainter& painter, Point icon, std::string_view name) {
  if (name.starts_with('*')) name.remove_prefix(1);
  name = TrimRight(name);
  painter.DrawText(icon - Point{kLabelStyle.Width(name) / 2, kNameAboveIcon}, name, kLabelStyle.text);
}

}  // namespace

void WaypointIcons::DrawWaypointIcon(MapPainter& painter, Point centre, int symbol) {
  auto picture = pictures_.find(symbol);
  if (picture == pictures_.end()) picture = pictures_.emplace(symbol, GetWaypointIconImage(symbol)).first;
  painter.DrawSymbolBitmap(picture->second, centre);
}

void DrawWaypointIcons(MapPainter& painter, const MapWorld& world, WaypointIcons& icons, std::optional<int> route) {
  if (!ReadSettings(setting::ShowWaypoints)) return;
  for (const int slot : SlotsInDrawingOrder(route)) {
    const std::optional<WaypointRecord> waypoint = GetWaypoint(slot);
    if (!waypoint) continue;
    const Point pixel = world.GeographicToScreen(waypoint->position);
    if (!IsInMapArea(pixel)) continue;
    icons.DrawWaypointIcon(painter, pixel, waypoint->symbol);
    DrawName(painter, pixel, waypoint->name.View());
  }
}

std::vector<int> PickWaypointIcons(const MapWorld& world, Point pixel) {
  if (!ReadSettings(setting::ShowWaypoints)) return {};
  const Rect reach = Rect::At(pixel, 1, 1).Inset(-kPickRadius);
  std::multimap<float, int> slotsByDistance;
  for (const int slot : GetSortedWaypointList()) {
    const std::optional<WaypointRecord> waypoint = GetWaypoint(slot);
    if (!waypoint || !reach.Contains(world.GeographicToScreen(waypoint->position))) continue;
    slotsByDistance.emplace(ComputeDistanceFast(world.ScreenToGeographic(pixel), waypoint->position), slot);
  }
  std::vector<int> picked;
  for (const auto& [distance, slot] : slotsByDistance | std::views::take(kMostPicked)) picked.push_back(slot);
  return picked;
}

}  // namespace plotvista
