#include "navscreens/mapviews/map_object_view.h"

#include <algorithm>

#include "core/editing/route_editing.h"
#include "core/navigate/route_view.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "mapview/screens/map_panes.h"
#include "mapview/screens/map_pick_list.h"
#include "navscreens/waypoints/bearing_distance_panel.h"
#include "navscreens/waypoints/waypoint_screen.h"

namespace plotvista {
namespace {

constexpr double kWaypointScale = 500;
constexpr double kWidestObjectScale = 3000;
constexpr std::size_t kLongestName = 16;

/// The widest at which the layer is drawn, within reason.
int ChooseZoomLevel(std::optional<std::size_t> layer) {
  const std::vector<LayerRecord>& layers = TheMapView().World().Set().layers;
  if (!layer || *layer >= layers.size()) return ScaleLevels::FindLevel(kWaypointScale);
  const LevelRange shown = layers[*layer].levels[ReadSettings(setting::MapDetail)].shown;
  return ScaleLevels::FindLevel(std::min(ScaleLevels::GetZoomLevelScale(shown.to), kWidestObjectScale));
}

std::vector<LatLon> ListPositions(int route) {
  std::vector<LatLon> positions;
  for (const RoutePointRef& point : GetRoutePoints(route)) {
    if (const std::optional<WaypointRecord> waypoint = GetWaypoint(point.slot)) positions.push_back(waypoint->position);
  }
  return positions;
}

/// A level that was chosen by the size of a route alone can be a little too close for it.
void ZoomOutToShow(const std::vector<LatLon>& positions) {
  constexpr int kMargin = 12;
  MapView& view = TheMapView();
  const auto isShown = [&view](LatLon position) {
    const std::optional<Point> pixel = view.Viewport().ToScreen(position);
    return pixel && view.Viewport().Window().Inset(kMargin).Contains(*pixel);
  };
  for (int level = view.GetZoomLevel(); level < ScaleLevels::kLastLevel && !std::ranges::all_of(positions, isShown);) {
    view.SetZoomLevel(++level);
  }
}

}  // namespace

void MapObjectView::Open(std::string_view name, LatLon position, std::optional<std::size_t> layer) {
  if (!MapView::Exists()) return;
  TheDesktop()
      .Add<MapObjectView>(name.substr(0, kLongestName), position, ChooseZoomLevel(layer))
      .panel_.ShowTarget(position);
}

void MapObjectView::ForRoute(int route) {
  const std::optional<RouteView> view = FitPointsInView(route, ScaleLevels::FindLevel, ScaleLevels::kLastLevel);
  if (!view || !MapView::Exists()) return;
  auto& screen = TheDesktop().Add<MapObjectView>(Text(TextId::MapViewRoute), view->centre, view->zoomLevel);
  screen.SetLines({.route = route});
  ZoomOutToShow(ListPositions(route));
  screen.panel_.ShowDistance(GetRouteLength(route));
}

MapObjectView::MapObjectView(std::string_view name, LatLon centre, int zoomLevel)
    : panel_(Add<BearingDistancePanel>(kMapPaneRect)) {
  TheMapView().EnterCursorView(centre);
  TheMapView().SetZoomLevel(zoomLevel);
  Map().SetScaleNote(std::string(name));
  ShowPane(panel_);

  auto& cursorPane = Add<MapPositionPane>();
  cursorPane.SetVisible(false);
  Map().onCursorMoved = [this, &cursorPane] {
    Map().SetScaleNote({});
    ShowPane(cursorPane);
  };
}

bool MapObjectView::OnKey(Key key) {
  switch (key) {
    case Key::Enter:
      if (!TheShell().Run(CommandId::CurrentFeature) && TheMapView().Info().HasHighlights()) {
        TheDesktop().Add<MapPickList>();
      }
      return true;
    case Key::Mark: WaypointScreen::Open(TheMapView().GetActiveViewPosition()); return true;
    case Key::Menu: OpenContextMenu(ScreenKind::ObjectDetail); return true;
    default: return MapScreen::OnKey(key);
  }
}

}  // namespace plotvista
