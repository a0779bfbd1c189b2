#include "search/register_search.h"

#include "mapview/view/map_plugins.h"
#include "mapview/world/map_world.h"
#include "search/map_search.h"
#include "search/screens/find_by_screen.h"
#include "search/screens/object_info_screen.h"

namespace plotvista {

void RegisterSearch(Shell& shell) {
  shell.RegisterCommand(CommandId::GoTo, [] { TheDesktop().Add<FindByScreen>(TextId::Goto); });
  WaypointFinder::Instance().open = [](KitText title, WaypointFinder::Purpose purpose,
                                       WaypointFinder::Receiver receiver) {
    TheDesktop().Add<FindByScreen>(std::move(title), FindByScreen::Request{purpose, std::move(receiver)});
  };
  TheMapPlugins().showObject = [](const MapObject& object, LatLon place) {
    TheDesktop().Add<ObjectInfoScreen>(DescribeMapObject(MapWorld::Instance().Set(), object, place));
  };
  TheMapPlugins().showWaypoint = ObjectInfoScreen::ForWaypoint;
}

}  // namespace plotvista
