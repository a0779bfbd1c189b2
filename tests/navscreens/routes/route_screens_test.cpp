#include <gmock/gmock.h>

#include "base/text.h"
#include "core/editing/route_editing.h"
#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "core/store/status_word.h"
#include "core/store/track_log.h"
#include "navscreens/routes/route_build_screen.h"
#include "navscreens/routes/route_list_screen.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

/// The first route leads through A, B and C; D is spare.
class RouteScreens : public WaypointTest {
 protected:
  RouteScreens() {
    AddTestRoute(0, {AddAt("A", 100, 0), AddAt("B", 100, 200), AddAt("C", 400, 200)});
    AddAt("D", 400, 0);
  }

  void OpenListAt(int route) {
    Run(CommandId::Routes);
    screen.Press(Key::Down, route + 1);
  }
  void AddFullRoute(int route, int pointCount) {
    std::vector<int> slots;
    for (int i = 0; i < pointCount; ++i) slots.push_back(AddAt(Format("F%02d", i), -10.0 * i, 0));
    AddTestRoute(route, slots);
  }
};

TEST_F(RouteScreens, ShowsTotalsAndLegsInTheOrderOfTravel) {
  OpenListAt(0);
  screen.ExpectTexts({"1 A .. C", "2 Empty", "0.50km"});
  ChooseFromMenu(screen, "Reverse Route");
  screen.ExpectTexts({"1 C .. A"});
  screen.Press(Key::Enter);
  screen.ExpectTexts({"View/Edit Route", "-.- -"});
  screen.Press(Key::Down);
  screen.ExpectTexts({"180°T", "0.30km"});
}

TEST_F(RouteScreens, TheFocusGoesRoundPointsAndButton) {
  screen.Open<RouteBuildScreen>(0);
  std::vector<std::string> visited;
  for (const Key key : {Key::Up, Key::Down, Key::Down, Key::Down, Key::Left, Key::Up, Key::Up}) {
    screen.Press(key);
    visited.push_back(std::string(Trim(screen.FocusedText())).substr(0, 4));
  }
  EXPECT_THAT(visited, ElementsAre("C", "- - ", "Save", "A", "Save", "- - ", "C"));
}

TEST_F(RouteScreens, LeavingAsksWhetherToSave) {
  for (const Answer answer : {Answer::No, Answer::Yes}) {
    EXPECT_EQ(RouteNames(0), "A B C");
    screen.Open<RouteBuildScreen>(0);
    screen.Press(Key::Enter);
    screen.Choose("D");
    screen.Press(Key::NextPage);
    AnswerQuestion(screen, answer);
    EXPECT_TRUE(screen.Front<RecordingPage>());
  }
  EXPECT_EQ(RouteNames(0), "D B C");
}

TEST_F(RouteScreens, ADoubleTapOrAHeldKeyDoesNotAnswerTheQuestionThatItBringsUp) {
  for (const Key key : {Key::Escape, Key::NextPage, Key::Survey}) {
    screen.Open<RouteBuildScreen>(0);
    ChooseFromMenu(screen, "Delete WPT");
    screen.Hold(key, 20);
    screen.Release(key);
    for (const Key again : {key, Key::Escape, Key::NextPage}) screen.PressAgain(again);
    screen.ExpectTexts({"Save route?"});
    AnswerQuestion(screen, Answer::No);
  }
  EXPECT_EQ(RouteNames(0), "A B C");
}

TEST_F(RouteScreens, SavingOnePointEmptiesTheRouteAndEndsItsNavigation) {
  StartRouteNavigation(0);
  screen.Open<RouteBuildScreen>(0);
  ChooseFromMenu(screen, "Delete WPT");
  ChooseFromMenu(screen, "Delete WPT");
  ChooseFromMenu(screen, "Save Route");
  screen.ExpectTexts({"Need two"});
  screen.Press(Key::Enter);
  EXPECT_TRUE(screen.Front<RouteBuildScreen>());
  EXPECT_EQ(GetRoute(0), std::nullopt);
  EXPECT_EQ(GetActiveRoute(), std::nullopt);
}

TEST_F(RouteScreens, AFullRouteTakesNoMoreAndLosesNothing) {
  AddFullRoute(1, kMaxRoutePoints);
  screen.Open<RouteBuildScreen>(1);
  ChooseFromMenu(screen, "Insert WPT");
  screen.ExpectTexts({"Route is"});
  screen.Press({Key::Enter, Key::Up});
  EXPECT_EQ(screen.FocusedText(), "F30");
  screen.Press({Key::Down, Key::Enter});
  EXPECT_EQ(GetRoutePoints(1).size(), kMaxRoutePoints);

  screen.Open<RouteAppendScreen>(0);
  screen.Press({Key::Down, Key::Down, Key::Enter});
  screen.ExpectTexts({"Route is"});
}

TEST_F(RouteScreens, ANewWaypointIsAppendedOnlyToARouteThatExists) {
  screen.Press({Key::Mark, Key::Right, Key::Enter, Key::Enter});
  EXPECT_TRUE(screen.Front<RouteAppendScreen>());
  screen.TapText("2 Empty");
  screen.ExpectTexts({"Can only"});
  screen.Press(Key::Enter);
  screen.TapText("1 A .. C");
  EXPECT_EQ(RouteNames(0), "A B C WPT001");
  EXPECT_TRUE(screen.Front<RecordingPage>());
}

TEST_F(RouteScreens, AWaypointAppendedWhileTheRouteIsEditedStaysInIt) {
  Run(CommandId::Routes);
  screen.TapText("1 A .. C");
  screen.Press(Key::Down);
  ChooseFromMenu(screen, "Delete WPT");
  screen.Press({Key::Mark, Key::Right, Key::Enter, Key::Enter});
  screen.Choose("1 A .. C");
  EXPECT_EQ(RouteNames(0), "A B C WPT001");
  screen.ExpectTexts({"View/Edit Route", "WPT001"});
  ChooseFromMenu(screen, "Save Route");
  EXPECT_EQ(RouteNames(0), "A C WPT001");
}

TEST_F(RouteScreens, SelectsALegByItsEnd) {
  StartRouteNavigation(0);
  OpenListAt(0);
  ChooseFromMenu(screen, "Select Leg");
  screen.Press(Key::Enter);
  screen.TapText("C");
  screen.ExpectTexts({"To:", "C?"});
  AnswerQuestion(screen, Answer::Yes);
  EXPECT_EQ(TargetName(), "C");
}

TEST_F(RouteScreens, BacktrackNeedsATrackAndNoSimulator) {
  ClearTrackLog();
  OpenListAt(-1);
  for (const char* line : {"Activate Backtrk", "Save Trk to Rte"}) {
    ChooseFromMenu(screen, line);
    screen.ExpectTexts({"Could Not"});
    screen.Press(Key::Enter);
  }
  for (const double north : {0, 100, 200}) AppendTrackPoint(MakeFix(Offset(kCrossroads, north, 0)));
  SetStatus(Status::SimulatorRunning);
  ChooseFromMenu(screen, "Activate Backtrk");
  EXPECT_FALSE(IsTrackBackActive());
}

}  // namespace
}  // namespace plotvista::test
