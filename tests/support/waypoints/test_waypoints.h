#pragma once

#include <string>

#include "navscreens/waypoints/waypoint_finder.h"
#include "shell/screens/message_boxes.h"
#include "tests/support/map_view/test_map_view.h"

namespace plotvista::test {

/// The names of a route's points in the order of travel, with blanks between them.
std::string RouteNames(int route);
/// Empty without a target.
std::string TargetName();
float MetresBetween(LatLon a, LatLon b);

void ChooseFromMenu(TestScreen& screen, std::string_view line);
/// By keys, in the question box that is in front.
void AnswerQuestion(TestScreen& screen, Answer answer);

/// A page with the map behind it, a fix at the crossroads, and the waypoint and route commands. The finder is a
/// plain list of the waypoints.
class WaypointTest : public MapScreenTest {
 public:
  WaypointTest();

  /// So many metres from the crossroads. Gives the slot.
  static int AddAt(std::string_view name, double north, double east);
  void Run(CommandId command);

  WaypointFinder finder;
};

}  // namespace plotvista::test
