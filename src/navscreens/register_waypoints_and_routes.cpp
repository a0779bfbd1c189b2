#include "navscreens/register_waypoints_and_routes.h"

#include "mapview/relief/elevations.h"
#include "mapview/view/map_view.h"
#include "navscreens/routes/route_list_screen.h"
#include "navscreens/routes/route_options_screen.h"
#include "navscreens/waypoints/projection_screen.h"
#include "navscreens/waypoints/waypoint_screen.h"

namespace plotvista {
namespace {

void MarkCursorOrFix() {
  const bool cursor = MapView::Exists() && TheMapView().CursorActive();
  WaypointScreen::Open(cursor ? std::optional(TheMapView().GetActiveViewPosition()) : std::nullopt);
}

}  // namespace

void RegisterWaypointsAndRoutes(Shell& shell) {
  shell.RegisterCommand(CommandId::Mark, MarkCursorOrFix);
  shell.RegisterCommand(CommandId::MarkCurrentFix, [] { WaypointScreen::Open(); });
  shell.RegisterScreen<WaypointProjectionScreen>(CommandId::Projection);
  shell.RegisterScreen<RouteListScreen>(CommandId::Routes);
  shell.RegisterScreen<RouteOptionsScreen>(CommandId::VerticalProfile, MapView::Exists);
  shell.RegisterNotice(CommandId::RouteProfile, HasReliefLayer);
}

}  // namespace plotvista
