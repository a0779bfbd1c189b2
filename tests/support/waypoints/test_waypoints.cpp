#include "tests/support/waypoints/test_waypoints.h"

#include "core/editing/route_editing.h"
#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/waypoint_store.h"
#include "navscreens/register_waypoints_and_routes.h"
#include "shell/screens.h"

namespace plotvista::test {
namespace {

/// In the place of the search, which lies above the screens under test.
void PickFromPlainList(KitText title, WaypointFinder::Purpose, WaypointFinder::Receiver onPick) {
  auto& picker = TheDesktop().Add<ListPopup>(kScreenRect, std::move(title));
  KitVerticalList& list = picker.AddList();
  for (const int slot : GetSortedWaypointList()) list.AddToEnd(GetWaypointDisplayName(slot), slot);
  list.onChoose = [&picker, onPick](const KitListItem& row) {
    picker.Destroy();
    onPick({row.id});
  };
}

}  // namespace

std::string RouteNames(int route) {
  std::string names;
  for (const RoutePointRef& point : GetRoutePoints(route)) {
    names.append(names.empty() ? "" : " ").append(GetWaypointDisplayName(point.slot));
  }
  return names;
}

std::string TargetName() { return GetWaypointDisplayName(GetTargetWaypoint().value_or(-1)); }

float MetresBetween(LatLon a, LatLon b) { return ComputeDistanceBearing(a, b).length; }

void ChooseFromMenu(TestScreen& screen, std::string_view line) {
  screen.Press(Key::Menu);
  screen.Choose(line);
}

void AnswerQuestion(TestScreen& screen, Answer answer) {
  ASSERT_TRUE(screen.Front<MessageDialog>());
  if (screen.FocusedText() != (answer == Answer::Yes ? "Yes" : "No")) screen.Press(Key::Right);
  screen.Press(Key::Enter);
}

WaypointTest::WaypointTest() {
  OpenMap();
  RegisterWaypointsAndRoutes(shell);
  finder.open = PickFromPlainList;
  RecordingPage::FillIn(shell);
  screen.Do(OpenStartPage);
}

int WaypointTest::AddAt(std::string_view name, double north, double east) {
  return AddTestWaypoint(name, Offset(kCrossroads, north, east));
}

void WaypointTest::Run(CommandId command) {
  screen.Do([command] { EXPECT_TRUE(TheShell().Run(command)); });
}

}  // namespace plotvista::test
