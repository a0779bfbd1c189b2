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
constexpr int kPlainSymbol = 0;

/// Nothing when an end has been deleted, or both fall on one pixel.
std::optional<Segment> LegOnImage(const MapWorld& world, const NavigationLeg& leg) {
  const std::optional<WaypointRecord> from = GetWaypoint(leg.from.slot);
  const std::optional<WaypointRecord> to = GetWaypoint(leg.to.slot);
  if (!from || !to) return std::nullopt;
  const Segment segment = ProjectLeg(world, from->position, to->position);
  return segment.from == segment.to ? std::nullopt : std::optional(segment);
}

void DrawPositionLine(MapPainter& painter, const MapWorld& world, LatLon target) {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (fix) painter.DrawLine(ProjectLeg(world, fix->position, target), colour::Black, kPositionLineWidth);
}

void DrawRouteLines(MapPainter& painter, const MapWorld& world, int route, Colour background) {
  const std::optional<int> currentLeg = GetRouteCurrentPoint(route);
  for (int index = 0; const std::optional<NavigationLeg> leg = GetRoutePoint(route, index); ++index) {
    const std::optional<Segment> segment = LegOnImage(world, *leg);
    if (!segment) continue;
    DrawStyledLine(painter, line_style::Route, *segment, index == currentLeg ? background : colour::Black);
    if (index == currentLeg) DrawStyledLine(painter, line_style::ActiveLeg, *segment);
  }
}

}  // namespace

void DrawNavigationLines(MapCanvas& canvas, const MapWorld& world, WaypointIcons& icons) {
  const std::optional<NavigationLeg> goTo = GetGoToLeg();
  const std::optional<int> route = GetActiveRoute();
  if (!goTo && !route) return;

  MapPainter painter = canvas.Paint();
  const std::optional<int> slot = GetTargetWaypoint();
  const std::optional<WaypointRecord> target = slot ? GetWaypoint(*slot) : std::nullopt;
  const bool positionLine = ReadSettings(setting::ShowPosDestLine);
  if (positionLine && target) DrawPositionLine(painter, world, target->position);
  if (!goTo) return DrawRouteLines(painter, world, *route, canvas.Background());

  const bool departLine = ReadSettings(setting::ShowDepartDestLine);
  if (const std::optional<Segment> segment = LegOnImage(world, *goTo); segment && departLine) {
    DrawStyledLine(painter, line_style::ActiveLeg, *segment);
  }
  // Any other target shows as a waypoint or as an object of the map.
  if (target && slot == kMapPointSlot && (departLine || positionLine)) {
    icons.DrawWaypointIcon(painter, world.GeographicToScreen(target->position), kPlainSymbol);
  }
}

void DrawPathOverlay(MapPainter& painter, const MapWorld& world, WaypointIcons& icons, std::span<const LatLon> path) {
  for (std::size_t i = 1; i < path.size(); ++i) {
    DrawStyledLine(painter, line_style::Route, ProjectLeg(world, path[i - 1], path[i]));
  }
  for (const LatLon point : path) icons.DrawWaypointIcon(painter, world.GeographicToScreen(point), kPlainSymbol);
}

}  // namespace plotvista
