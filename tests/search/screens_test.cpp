#include <gtest/gtest.h>

#include "base/text.h"
#include "core/editing/waypoint_editing.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "navscreens/mapviews/map_object_view.h"
#include "search/register_search.h"
#include "search/screens/find_by_screen.h"
#include "search/screens/object_info_screen.h"
#include "tests/support/waypoints/test_waypoints.h"
#include "texts/texts.h"

namespace plotvista::test {
namespace {

using Rows = std::vector<std::string>;

class SearchScreens : public WaypointTest {
 protected:
  SearchScreens() {
    RegisterSearch(shell);
    AddAt("well", 0, -300);
    AddAt("CAMP", 200, 0);
    AddAt("WALL", -100, 0);
  }

  void FindByName(std::string_view topic, std::string_view prefix) {
    screen.Press(Key::Left);
    screen.Choose(topic);
    screen.Type(prefix);
    screen.Press(Key::Enter);
  }
  void FindNearest(std::string_view topic) {
    screen.Press(Key::Right);
    screen.Choose(topic);
  }
};

TEST_F(SearchScreens, ListWaypointsByNameAndByDistanceAndGoToOne) {
  Run(CommandId::GoTo);
  EXPECT_EQ(screen.ListRows(), (Rows{"User Waypoint", "Cities", "Streets, Roads", "POI's", "Parks", "Waterways"}));
  FindByName("User Waypoint", "w");
  EXPECT_EQ(screen.ListRows(), (Rows{"WALL", "well"}));
  screen.Press(Key::Escape);
  screen.Type("x");
  screen.Press({Key::Enter, Key::Enter});
  screen.ExpectTexts({"No Objects Found"});

  screen.Press(Key::Escape, 3);  // The notice, the typing, the entry
  screen.TapText("Nearest");
  screen.Choose("User Waypoint");
  EXPECT_EQ(screen.ListRows(), (Rows{"WALL", "CAMP", "well"}));
  screen.Choose("CAMP");
  screen.Press(Key::Enter);
  EXPECT_EQ(TargetName(), "CAMP");
  EXPECT_EQ(TheDesktop().Windows().size(), 1u);

  Run(CommandId::GoTo);
  screen.Press(Key::Enter);
  EXPECT_TRUE(screen.Front<SearchResultListScreen>()) << "the method is remembered";
}

TEST_F(SearchScreens, LookNearTheCursorWhileTheMapHasOne) {
  WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  screen.Do([] { TheMapView().EnterCursorView(GetWaypoint(*FindWaypointByName("well"))->position); });
  screen.Open<FindByScreen>("Find");
  screen.ExpectTexts({"Near Cursor"});
  FindNearest("User Waypoint");
  EXPECT_EQ(screen.ListRows(), (Rows{"well", "WALL", "CAMP"}));
  screen.ExpectTexts({"0.32km"});
}

TEST_F(SearchScreens, EndAFullListWithTheWayBack) {
  const auto search = [] { return SearchHits{{.name = "A"}, {.name = "B"}}; };
  screen.Open<SearchResultListScreen>("", SearchResultListScreen::Source{.search = search, .limit = 3});
  screen.Open<SearchResultListScreen>("", SearchResultListScreen::Source{.search = search, .limit = 2});
  screen.Choose("...");
  EXPECT_EQ(screen.ListRows(), (Rows{"A", "B"}));
}

TEST_F(SearchScreens, FollowTheEditingAndDeletingOfAWaypoint) {
  Run(CommandId::GoTo);
  FindByName("User Waypoint", "");
  ChooseFromMenu(screen, "Edit WPT");
  screen.Press({Key::Down, Key::Down, Key::Enter});
  screen.Type("ZOO");
  screen.Press(Key::Enter);
  screen.TapText("Save");
  EXPECT_EQ(screen.ListRows(), (Rows{"WALL", "well", "ZOO"}));
  EXPECT_EQ(screen.FocusedText(), "ZOO");

  for (const Rows& left : {Rows{"WALL", "well"}, Rows{"WALL"}, Rows{}}) {
    ChooseFromMenu(screen, "Delete WPT");
    AnswerQuestion(screen, Answer::Yes);
    EXPECT_EQ(screen.ListRows(), left);
  }
  screen.ExpectTexts({"No Objects Found"});
  screen.Press(Key::Menu);
  EXPECT_FALSE(screen.Shows("Delete WPT"));
}

TEST_F(SearchScreens, LeadToNoOtherWaypointThatAHostHasPutInTheSlot) {
  Run(CommandId::GoTo);
  FindByName("User Waypoint", "w");
  DeleteWaypoint(FindWaypointByName("WALL").value());
  AddAt("WEST", 0, -500);
  screen.Press(Key::Enter);  // On "WALL"
  EXPECT_EQ(screen.ListRows(), (Rows{"well", "WEST"}));
  screen.Choose("WEST");
  DeleteWaypoint(FindWaypointByName("WEST").value());
  AddAt("GATE", 0, 500);
  screen.Refresh();
  screen.ExpectTexts({"User Waypoint", "GATE"});
}

TEST_F(SearchScreens, TellOfWhatIsPickedOnTheMapAndMarkIt) {
  screen.Do([] { MapObjectView::Open("", kMuseum, 0); });
  screen.Do([] { TheMapView().SetZoomLevel(3); });
  screen.Press(Key::Enter);
  screen.Choose("Old Granary Hall");
  screen.ExpectTexts({"Detail Info", "Old Granary Hall", "Museum"});
  screen.TapText("Mark");
  screen.TapText("Save");
  const int slot = FindWaypointByName("Old Gran").value();
  EXPECT_LT(MetresBetween(GetWaypoint(slot)->position, kMuseum), 1);

  screen.Press(Key::Escape);
  screen.Refresh();
  screen.Press(Key::Enter);
  screen.Choose("Old Gran");
  screen.ExpectTexts({"User Waypoint", "Old Gran", "Old Granary Hall", "Edit WPT"});
  screen.TapText("Edit WPT");
  DeleteWaypoint(slot);
  screen.Press(Key::Escape);
  EXPECT_TRUE(screen.Front<MapObjectView>());
}

TEST_F(SearchScreens, LendAMapObjectToTheProjectionWithoutATrace) {
  GoToPlace("CURSOR", Offset(kCrossroads, 500, 0), kMapPointSlot);
  Run(CommandId::Projection);
  screen.Press(Key::Enter);
  FindByName("Streets, Roads", "mill");
  screen.Press(Key::Enter);
  screen.ExpectTexts({"Projection", "Mill Lane"});
  EXPECT_EQ(TheDesktop().Windows().size(), 2u);
  EXPECT_EQ(CountUserWaypoints(), 3);
  EXPECT_EQ(GetWaypoint(kTemporaryGoToSlot), std::nullopt);
  EXPECT_EQ(TargetName(), "CURSOR");
}

TEST_F(SearchScreens, RefuseAMapObjectForARouteWhenTheWaypointsAreFull) {
  while (CreateWaypointRecord(std::nullopt, {kCrossroads}, "FILL")) {
  }
  std::vector<RoutePointRef> picked;
  screen.Do([&] {
    finder.open("", WaypointFinder::Purpose::RoutePoint, [&](RoutePointRef point) { picked.push_back(point); });
  });
  FindNearest("Streets, Roads");
  screen.Press(Key::Enter);
  screen.ExpectTexts({"Full!"});
  screen.Press({Key::Enter, Key::Escape});

  FindByName("User Waypoint", "camp");
  screen.Press(Key::Menu);
  EXPECT_FALSE(screen.Shows("Delete WPT"));
  screen.Press({Key::Escape, Key::Enter});
  EXPECT_EQ(picked, (std::vector<RoutePointRef>{{*FindWaypointByName("CAMP")}}));
}

TEST_F(SearchScreens, AreTidyInEveryLanguage) {
  CreateWaypointRecord(std::nullopt, {Offset(kCrossroads, 0, 900000)}, "Refuge du Col de la Madeleine", 7);
  SetWaypointLongName(*FindWaypointByName("CAMP"), "BY THE OLD OAK");
  for (int language = 0; language < static_cast<int>(Language::Custom); ++language) {
    texts.LoadLanguageTexts(static_cast<Language>(language));
    const auto pressAndCheck = [&](std::initializer_list<Key> keys, const char* name) {
      screen.Press(keys);
      screen.ExpectTidy(Format("search-%d-%s", language, name));
    };
    using enum Key;
    Run(CommandId::GoTo);
    pressAndCheck({Left}, "find-by");
    pressAndCheck({Enter}, "name");
    pressAndCheck({Enter}, "waypoints");
    pressAndCheck({Enter}, "waypoint");
    pressAndCheck({Escape, Escape, Escape, Right, Down, Enter}, "nothing");
    pressAndCheck({Escape, Down, Down, Enter}, "categories");
    screen.Choose("Food & Drink");
    pressAndCheck({}, "subcategories");
    pressAndCheck({Escape, Home, Enter}, "objects");
    pressAndCheck({Enter}, "object");
    screen.Press(NextPage);
  }
}

}  // namespace
}  // namespace plotvista::test
