#include <gtest/gtest.h>

#include <algorithm>

#include "core/editing/route_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "navscreens/mapviews/map_object_view.h"
#include "shell/screens/navigation_page.h"
#include "tests/support/app/test_app.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

/// The whole program in the demo town, by keys alone.
class SearchInTown : public testing::Test, public TestApp {
 protected:
  void SetUp() override {
    InstallBuiltMap(ContainerSlot::Base);
    InstallBuiltMap(ContainerSlot::Detail);
    WithStoredData([] {
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::ShowMapTips, false);
    });
    StartAtPage();
    DeliverFix(here_);
  }

  void FindByName(std::string_view topic, std::string_view prefix) {
    Screen().Press(Key::Left);
    Screen().Choose(topic);
    Screen().Type(prefix);
    Screen().Press(Key::Enter);
  }

  void FindNearestRestaurants() {
    Screen().Press(Key::Right);
    for (const char* row : {"POI's", "Food & Drink", "Restaurant"}) Screen().Choose(row);
  }

  /// From the list, where it is selected. The map must know the object under its cursor by that name.
  void ShowOnMapAndGoTo(const std::string& name, const std::string& picture) {
    EXPECT_EQ(Screen().FocusedText(), name);
    Screen().ExpectTidy(picture + "-list");
    Screen().Press(Key::Enter);
    Screen().ExpectTidy(picture + "-info");
    Screen().Press({Key::Down, Key::Enter});
    ASSERT_TRUE(Screen().Front<MapObjectView>());
    Screen().ExpectTidy(picture + "-map");
    EXPECT_GT(std::ranges::count(TheMapView().Info().objects, name, &MapObject::name), 0);
    const LatLon shown = TheMapView().GetActiveViewPosition();

    Screen().Press({Key::Escape, Key::Up, Key::Enter});
    EXPECT_TRUE(Screen().Front<NavigationPage>());
    EXPECT_EQ(TargetName(), name);
    EXPECT_LT(MetresBetween(GetWaypoint(GetTargetWaypoint().value())->position, shown), 0.1);
  }

  const LatLon here_ = Offset(Degrees(49.2, 9.9), 90, 180);
};

TEST_F(SearchInTown, FindsAStreetByName) {
  ChooseFromMenu(Screen(), "GOTO");
  FindByName("Streets, Roads", "church l");
  EXPECT_EQ(Screen().ListRows(), std::vector<std::string>{"Church Lane"});
  ShowOnMapAndGoTo("Church Lane", "search-street");
}

TEST_F(SearchInTown, FindsTheNearestRestaurant) {
  ChooseFromMenu(Screen(), "GOTO");
  FindNearestRestaurants();
  ShowOnMapAndGoTo("Trattoria Sole", "search-restaurant");
}

TEST_F(SearchInTown, LooksNearTheCursorOnlyWhileTheUserHasOneOnTheMap) {
  StartAtPage(PageId::Map).Press(Key::Left);
  ChooseFromMenu(Screen(), "Routes");
  Screen().Choose("1 Empty");
  Screen().Press(Key::Enter);
  Screen().ExpectTexts({"Near Cursor"});

  StartAtPage(PageId::Map);
  ChooseFromMenu(Screen(), "GOTO");
  FindNearestRestaurants();
  Screen().Press({Key::Enter, Key::Down, Key::Enter});
  ASSERT_TRUE(Screen().Front<MapObjectView>());
  Screen().Press(Key::Escape, 5);
  Screen().ExpectTexts({"Nearest"});
}

TEST_F(SearchInTown, BuildsARouteThatTakesItsFoundPointsWithIt) {
  AddTestWaypoint("HOME", here_);
  ChooseFromMenu(Screen(), "Routes");
  Screen().Choose("1 Empty");
  const auto addPoint = [this](const std::function<void()>& find) {
    Screen().Press(Key::Enter);
    find();
    Screen().Press(Key::Enter);
  };
  addPoint([this] { FindNearestRestaurants(); });
  addPoint([this] { FindByName("User Waypoint", "h"); });
  addPoint([this] { FindByName("Streets, Roads", "church"); });
  addPoint([this] { FindNearestRestaurants(); });
  Screen().ExpectTidy("search-route");
  ChooseFromMenu(Screen(), "Save Route");

  StartAtPage();
  ChooseFromMenu(Screen(), "GOTO");
  Screen().Press(Key::Right);
  for (const char* row : {"User Waypoint", "Church Lane"}) Screen().Choose(row);
  for (const char* button : {"Edit WPT", "Save"}) Screen().TapText(button);  // Nothing is typed.

  StartAtPage();
  EXPECT_EQ(RouteNames(0), "Trattoria Sole HOME Church Lane Trattoria Sole");
  EXPECT_EQ(CountUserWaypoints(), 3);
  ChooseFromMenu(Screen(), "Routes");
  Screen().Press(Key::Down);
  ChooseFromMenu(Screen(), "Delete Route");
  AnswerQuestion(Screen(), Answer::Yes);
  EXPECT_EQ(CountUserWaypoints(), 1);
}

}  // namespace
}  // namespace plotvista::test
