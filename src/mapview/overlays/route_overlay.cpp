#include "mapview/overlays/route_overlay.h"

#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "mapview/gfx/draw_styles.h"
#include "mapview/overlays/overlay_geometry.h"

namespace plotvista {
namespace {

constexpr int kPositionLineWidth = 3;

/// Nothing when an end has been deleted, or both fall on one pixel.
std::optional<Segment> LegOnImage(const MapWorld& world, const NavigationLeg& leg) {
  const std::optional<WaypointRecord> from = GetWaypoint(leg.from.slot);
  const std::optional<WaypointRecord> to = GetWaypoint(leg.to.slot);
  if (!from || !to) return std::nullopt;
  const Segment segment = ProjectLeg(world, from->position, to->position);
  return segment.from == segment.to ? std::nullopt : std::optional(segment);
}

std::optional<WaypointRecord> ReadTarget() {
  const std::optional<int> slot = GetTargetWaypoint();
  return slot ? GetWaypoint(*slot) : std::nullopt;
}

void DrawPositionLine(MapPainter& painter, const MapWorld& world) {
  const std::optional<FixRecord> fix = GetCurrentFix();
  const std::optional<WaypointRecord> target = ReadTarget();
  if (fix && target) painter.InvertLine(ProjectLeg(world, fix->position, target->position), kPositionLineWidth);
}

void DrawDestinationLines(MapPainter& painter, const MapWorld& world, WaypointIcons& icons, const NavigationLeg& goTo) {
  const bool positionLine = ReadSettings(setting::ShowPosDestLine);
  const bool departLine = ReadSettings(setting::ShowDepartDestLine);
  if (positionLine) DrawPositionLine(painter, world);
  if (const std::optional<Segment> segment = LegOnImage(world, goTo); segment && departLine) {
    DrawStyledLine(painter, line_style::ActiveLeg, *segment);
  }
  // Any other target shows as a waypoint or as an object of the map.
  const std::optional<WaypointRecord> target = ReadTarget();
  if (target && goTo.to.slot == kMapPointSlot && (departLine || positionLine)) {
    icons.DrawWaypointIcon(painter, world.GeographicToScreen(target->position), kPlainSymbol);
  }
}

}  // namespace

void DrawNavigationLines(MapPainter& painter, const MapWorld& world, WaypointIcons& icons) {
  if (const std::optional<NavigationLeg> goTo = GetGoToLeg()) {
    DrawDestinationLines(painter, world, icons, *goTo);
  } else if (const std::optional<int> route = GetActiveRoute()) {
    if (ReadSettings(setting::ShowPosDestLine)) DrawPositionLine(painter, world);
    DrawRouteLines(painter, world, *route);
  }
}

void DrawRouteLines(MapPainter& painter, const MapWorld& world, int route) {
  const std::optional<int> currentLeg = GetRouteCurrentPoint(route);
  for (int index = 0; const std::optional<NavigationLeg> leg = GetRoutePoint(route, index); ++index) {
    const std::optional<Segment> segment = LegOnImage(world, *leg);
    if (!segment) continue;
    DrawStyledLine(painter, line_style::Route, *segment);
    if (index == currentLeg) DrawStyledLine(painter, line_style::ActiveLeg, *segment);
  }
}

void DrawPathOverlay(MapPainter& painter, const MapWorld& world, WaypointIcons& icons, std::span<const LatLon> path) {
  for (std::size_t i = 1; i < path.size(); ++i) {
    DrawStyledLine(painter, line_style::Route, ProjectLeg(world, path[i - 1], path[i]));
  }
  for (const LatLon point : path) icons.DrawWaypointIcon(painter, world.GeographicToScreen(point), kPlainSymbol);
}

}  // namespace plotvista
