#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_icons.h"
#include "core/store/waypoint_store.h"
#include "navscreens/waypoints/waypoint_screen.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

using namespace std::string_literals;

/// The screens for waypoints and routes in each language. Menu lines are chosen by their place.
class WaypointLayout : public WaypointTest, public testing::WithParamInterface<int> {
 protected:
  WaypointLayout() {
    texts.LoadLanguageTexts(static_cast<Language>(GetParam()));
    const int hall = *CreateWaypointRecord({}, {kMuseum, 1234.5F}, "Old Granary Hall and Town Mill", 24);
    AddTestRoute(0, {AddAt("GATE", 150, -200), AddAt("BRIDGE", 250, 100), hall});
    AddTestRoute(2, {hall, *CreateWaypointRecord({}, {kCrossroads}, "Crossroads by the Market Place")});
    StartRouteNavigation(0);
  }

  void Look(std::string_view name, std::initializer_list<Key> keysBefore = {}) {
    screen.Press(keysBefore);
    screen.ExpectTidy(std::string(name) + '-' + std::to_string(GetParam()));
  }
  void MenuLine(int line) {
    screen.Press(Key::Menu);
    screen.Press(Key::Down, line);
    screen.Press(Key::Enter);
  }
};

TEST_P(WaypointLayout, WaypointScreensAreTidy) {
  Look("mark", {Key::Mark});
  screen.Press({Key::Down, Key::Enter});
  for (int icon = 0; icon < kWaypointIconCount; ++icon) Look("icon-picker", {Key::Right});
  Look("waypoint-name", {Key::Enter, Key::Enter});
  screen.Type("GATE");
  Look("waypoint-replace", {Key::Enter, Key::Down, Key::Down, Key::Down, Key::Enter});
  Look("waypoint-in-route", {Key::Right, Key::Enter});
  screen.Press(Key::Escape, 2);

  screen.Do([] { WaypointSaveScreen::Open(0); });
  Look("waypoint-edit", {Key::Up});
  Look("waypoint-view", {Key::Down, Key::Right, Key::Enter});
  Look("waypoint-view-cursor", {Key::Left});
  screen.Press(Key::Escape, 2);

  Run(CommandId::Projection);
  Look("projection");
  Look("projection-entry", {Key::Enter, Key::Down, Key::Down, Key::Down, Key::Enter, Key::Enter});
  screen.Press(Key::Escape, 2);

  screen.Advance(std::chrono::seconds(12));
  Look("mark-without-fix", {Key::Mark});
}

TEST_P(WaypointLayout, TheHemispheresAreNorthEastSouthAndWest) {
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::Deg5);
  for (const auto& [name, northSouth, eastWest, sign] : {std::tuple{"WPT001", "S", "W", -1}, {"WPT002", "N", "E", 1}}) {
    screen.Do([] { WaypointScreen::Open({}); });
    screen.Press(Key::Up, 3);
    for (const std::string& angle : {"12.5"s + northSouth, "3.25"s + eastWest}) {
      screen.Press(Key::Enter);
      screen.Type(angle);
    }
    screen.Press(Key::Enter);
    screen.ExpectTexts({"003.25000°"s + eastWest});
    screen.TapText(Text(TextId::Save));
    const LatLon typed = Degrees(sign * 12.5, sign * 3.25);
    EXPECT_LT(MetresBetween(GetWaypoint(*FindWaypointByName(name))->position, typed), 0.01);
  }
}

TEST_P(WaypointLayout, RouteScreensAreTidy) {
  for (const double east : {-200, -100, 0}) AppendTrackPoint(MakeFix(Offset(kCrossroads, 0, east)));
  Run(CommandId::Routes);
  Look("route-list", {Key::Down});
  Look("route-menu", {Key::Menu});
  Look("route-legs", {Key::Down, Key::Enter, Key::Down, Key::Down});
  Look("route-leg-question", {Key::Enter});
  Look("route-build", {Key::Escape, Key::Escape, Key::Enter, Key::Down});
  Look("route-build-menu", {Key::Menu});
  Look("route-not-saved", {Key::Down, Key::Enter, Key::Escape});
  screen.Press(Key::Escape);
  MenuLine(4);
  Look("route-delete");
  screen.Press(Key::Escape);
  MenuLine(6);
  Look("route-view");
  Look("route-create", {Key::Escape, Key::Down, Key::Enter});
  Look("route-too-short", {Key::Right, Key::Enter});
  Look("backtrack-menu", {Key::Enter, Key::Escape, Key::Home, Key::Enter});
  Look("backtrack-on", {Key::Enter});
  Look("backtrack-advance", {Key::Enter, Key::Enter, Key::Down, Key::Enter});
  screen.Press(Key::Escape, 2);

  Run(CommandId::VerticalProfile);
  Look("profile-menu");
  Look("path-start", {Key::Down, Key::Enter, Key::Survey});
  for (const Key direction : {Key::PageUp, Key::Up}) {
    screen.Press(direction, 30);
    Look("path-check", {Key::Survey});
  }
  Look("path-menu", {Key::Menu});
  Look("path-saved", {Key::Down, Key::Enter});
}

INSTANTIATE_TEST_SUITE_P(Languages, WaypointLayout, testing::Range(0, static_cast<int>(Language::Custom)));

}  // namespace
}  // namespace plotvista::test
