#include <gmock/gmock.h>

#include "core/coords/position_text.h"
#include "core/editing/route_editing.h"
#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "core/values/headings.h"
#include "navscreens/waypoints/edit_text_field.h"
#include "navscreens/waypoints/location_input.h"
#include "navscreens/waypoints/waypoint_actions.h"
#include "navscreens/waypoints/waypoint_screen.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

constexpr int kShiftedDatum = 20;

class WaypointScreens : public WaypointTest {
 protected:
  /// Opens the entry that has the focus, types over it and confirms.
  void Enter(std::string_view text) {
    screen.Press(Key::Enter);
    screen.Type(text);
    screen.Press(Key::Enter);
  }
  void Edit(int slot) {
    screen.Do([slot] { WaypointSaveScreen::Open(slot); });
  }
  static WaypointRecord Stored(std::string_view name) { return GetWaypoint(FindWaypointByName(name).value()).value(); }
};

TEST_F(WaypointScreens, MarksTheFixUnderTheFirstFreeNameWhateverTheDatum) {
  AddAt("WPT001", 10, 0);
  AddAt("WPT003", 20, 0);
  WriteSettings(setting::PrimaryDatum, kShiftedDatum);
  screen.Press({Key::Mark, Key::Enter});
  EXPECT_TRUE(screen.Front<RecordingPage>());
  EXPECT_LT(MetresBetween(Stored("WPT002").position, kCrossroads), 0.01);
  EXPECT_NEAR(Stored("WPT002").altitude, 100, 0.01);
  EXPECT_EQ(GetWaypointLongName(2), std::nullopt);
}

TEST_F(WaypointScreens, EachFieldLeadsToTheNext) {
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::Deg5);
  screen.Press({Key::Mark, Key::Down, Key::Enter, Key::Down, Key::Right, Key::Right});
  screen.ExpectTexts({"Boating"});
  screen.Press({Key::Enter, Key::Enter, Key::Escape});
  Enter("JETTY");
  screen.Press(Key::Enter);
  screen.Type("1250000");
  screen.Press({Key::Up, Key::Enter});
  screen.Type("00325000");
  screen.ExpectTidy("waypoint-location-entry");
  screen.Press(Key::Enter);
  Enter("+00012345");
  Enter("BY THE CRANE");
  screen.Press(Key::Enter);

  const WaypointRecord jetty = Stored("JETTY");
  EXPECT_EQ(jetty.symbol, 8);
  EXPECT_LT(MetresBetween(jetty.position, Degrees(-12.5, 3.25)), 0.01);
  EXPECT_NEAR(jetty.altitude, 12.345, 1e-3);
  EXPECT_EQ(*GetWaypointLongName(0), "BY THE CRANE");
}

TEST_F(WaypointScreens, BadAndCancelledEntriesChangeNothing) {
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::DegMin2);
  const LatLon place = Offset(kCrossroads, 3, 3);
  screen.Do([&] { WaypointScreen::Open(place); });
  screen.Press(Key::Up, 2);
  Enter("+99999");
  screen.ExpectTexts({"Invalid", "elevation"});
  screen.Press({Key::Enter, Key::Up});
  Enter("");
  screen.Type("199");
  screen.Press(Key::Enter);
  screen.ExpectTexts({"Invalid"});
  screen.Press({Key::Enter, Key::Escape});
  screen.Press(Key::Enter, 3);  // Through both lines, which are far coarser than the position.
  screen.Press({Key::Up, Key::Up, Key::Enter, Key::Backspace, Key::Enter});
  screen.TapText("Save");
  EXPECT_LT(MetresBetween(Stored("WPT001").position, place), 0.01);
  EXPECT_NEAR(Stored("WPT001").altitude, 100, 0.01);
}

TEST_F(WaypointScreens, AUtmEntryAsksForItsHemisphere) {
  WriteSettings(setting::PrimaryCoordFormat, CoordinateFormat::Utm);
  auto& input =
      screen.Open<TitledDialog>("UTM").Add<LocationInput>(Rect{9, 40, 230, 94}, kCrossroads, PositionDisplay::Primary);
  Enter("33");
  screen.Press(Key::Enter);
  screen.TapText("South");
  EXPECT_NEAR(ToDegrees(input.Position().latitude), -41.1, 0.1);
  EXPECT_NEAR(ToDegrees(input.Position().longitude), 15.8, 0.1);
}

TEST_F(WaypointScreens, ATapThatEndsAUtmEntryCountsOnceItsHemisphereIsAnswered) {
  WriteSettings(setting::PrimaryCoordFormat, CoordinateFormat::Utm);
  screen.Press({Key::Mark, Key::Up, Key::Up, Key::Up, Key::Enter});
  screen.Type("33");
  screen.TapText("+00100.000");
  screen.TapText("North");
  screen.Type("+00012345");
  screen.TapText("Save");
  EXPECT_NEAR(ToDegrees(Stored("WPT001").position.longitude), 15.9, 0.1);
  EXPECT_NEAR(Stored("WPT001").altitude, 12.345, 1e-3);
}

TEST_F(WaypointScreens, WarnsOfAPoorFixAndAFullMemory) {
  screen.Advance(std::chrono::seconds(12));
  screen.Press(Key::Mark);
  screen.ExpectTexts({"GPS FIX!"});
  AnswerQuestion(screen, Answer::No);
  EXPECT_TRUE(screen.Front<RecordingPage>());

  WriteSettings(setting::ElevationMode, ElevationMode::TwoD);
  FixRecord flat = MakeFix(kCrossroads);
  flat.mode = FixMode::TwoD;
  DeliverFix(flat);
  screen.Press(Key::Mark);
  screen.ExpectTexts({"2D FIX!"});
  AnswerQuestion(screen, Answer::Yes);
  EXPECT_TRUE(screen.Front<WaypointScreen>());

  while (AddWaypoint({.name = "FILL"})) continue;
  screen.Press(Key::Enter);
  screen.ExpectTexts({"Full!"});
  screen.Press({Key::Enter, Key::Escape, Key::Mark});
  screen.ExpectTexts({"Full!"});
  screen.Press(Key::Enter);
  EXPECT_TRUE(screen.Front<RecordingPage>());
}

TEST_F(WaypointScreens, MarksTheFixThatComesWhileItsLackIsAskedAbout) {
  screen.Advance(std::chrono::seconds(12));
  screen.Press(Key::Mark);
  const LatLon place = Offset(kCrossroads, 5000, 0);
  DeliverFix(MakeFix(place));
  AnswerQuestion(screen, Answer::Yes);
  screen.TapText("Save");
  EXPECT_LT(MetresBetween(Stored("WPT001").position, place), 0.01);
}

TEST_F(WaypointScreens, TakingAnothersNameOverwritesThatOneAndMovesItsRoute) {
  const int a = AddAt("A", 300, 0);
  AddTestRoute(0, {AddAt("B", 100, 0), AddAt("C", 0, 0)});
  SetWaypointLongName(1, "Old message");
  Edit(a);
  screen.Press(Key::Down, 2);
  Enter("B");
  for (const Answer second : {Answer::No, Answer::Yes}) {
    EXPECT_NEAR(GetRouteLength(0), 100, 0.01);
    screen.TapText("Save");
    AnswerQuestion(screen, Answer::Yes);
    screen.ExpectTexts({"in route,"});
    AnswerQuestion(screen, second);
  }
  EXPECT_NEAR(GetRouteLength(0), 300, 0.01);
  EXPECT_EQ(*GetWaypointName(a), "A");
  EXPECT_EQ(GetWaypointLongName(1), std::nullopt);
}

TEST_F(WaypointScreens, LeavingAChangedWaypointAsksWhetherToSave) {
  const int slot = AddAt("OLD", 300, 0);
  AddAt("WELL", 100, 0);
  const auto rename = [&](std::string_view name) {
    Edit(slot);
    screen.Press(Key::Down, 2);
    Enter(name);
  };
  for (const Key key : {Key::Escape, Key::NextPage}) {
    rename("OLD");
    screen.Press(key);
    EXPECT_TRUE(screen.Front<RecordingPage>()) << "nothing has changed";
    for (const std::string_view name : {"OLD", "NEW"}) {
      rename("NEW");
      screen.Press(key);
      screen.ExpectTidy("waypoint-unsaved");
      AnswerQuestion(screen, name == "NEW" ? Answer::Yes : Answer::No);
      EXPECT_TRUE(screen.Front<RecordingPage>());
      EXPECT_EQ(*GetWaypointName(slot), name);
    }
    rename("OLD");
    screen.TapText("Save");
  }

  rename("WELL");
  screen.Press(Key::NextPage);
  AnswerQuestion(screen, Answer::Yes);
  screen.ExpectTexts({"WELL", "already"});
  AnswerQuestion(screen, Answer::No);
  screen.Press(Key::Up);
  Enter("NEW");
  screen.Do([&] { shell.AskToEnd([] {}); });  // The end may be called off.
  AnswerQuestion(screen, Answer::Yes);
  screen.Press(Key::Escape);
  EXPECT_TRUE(screen.Front<RecordingPage>());
  EXPECT_EQ(*GetWaypointName(slot), "NEW");
  EXPECT_EQ(CountUserWaypoints(), 2);
}

TEST_F(WaypointScreens, AWaypointThatAHostReplacedMeanwhileTakesNoOthersPlace) {
  const int slot = AddAt("GATE", 300, 0);
  LatLon well;
  const auto replace = [&](std::string_view name) {
    DeleteWaypoint(slot);
    ASSERT_EQ(AddAt(name, 100, 0), slot);
    well = Stored(name).position;
  };
  Edit(slot);
  replace("WELL");
  screen.TapText("Save");
  EXPECT_EQ(Stored("WELL").position, well);
  EXPECT_NE(Stored("GATE").position, well);

  // Also during the question whether it may go.
  screen.Do([slot] { AskAndDeleteWaypoint(slot); });
  replace("TREE");
  AnswerQuestion(screen, Answer::Yes);
  EXPECT_TRUE(FindWaypointByName("TREE"));
  Edit(*FindWaypointByName("GATE"));
  screen.Press(Key::Down, 2);
  Enter("TREE");
  screen.TapText("Save");
  replace("POST");
  AnswerQuestion(screen, Answer::Yes);
  EXPECT_EQ(Stored("POST").position, well);
  EXPECT_NE(Stored("TREE").position, well);

  screen.Do([slot] { StartGoto(TheDesktop().Add<TitledDialog>("List"), slot); });
  replace("BANK");
  AnswerQuestion(screen, Answer::Yes);
  EXPECT_EQ(TargetName(), "");
}

TEST_F(WaypointScreens, MovingTheTargetRestartsTheGoTo) {
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::Deg5);
  GoToWaypoint(AddAt("A", 0, 0));
  Edit(0);
  screen.Press(Key::Up, 3);
  Enter("49.21");
  screen.Press(Key::Enter);
  screen.TapText("Save");
  EXPECT_NEAR(GetGoToLeg()->leg.length, 1112, 1);
}

TEST_F(WaypointScreens, DeletingWarnsOfEveryWayThatLeadsThrough) {
  const int found = *CreateWaypointRecord({}, {kMuseum}, "Found by a search");
  const int target = AddAt("TARGET", 50, 0);
  ASSERT_TRUE(ReplaceRoutePoints(0, {{AddAt("A", 100, 0)}, {found, RoutePointKind::Found}, {AddAt("B", 200, 0)}}));
  ASSERT_TRUE(GoToWaypoint(target));
  for (const int slot : {found, target}) {
    for (const Answer second : {Answer::No, Answer::Yes}) {
      ASSERT_TRUE(GetWaypoint(slot));
      screen.Do([slot] { AskAndDeleteWaypoint(slot); });
      AnswerQuestion(screen, Answer::Yes);
      screen.ExpectTexts({"in route,"});
      AnswerQuestion(screen, second);
    }
    EXPECT_FALSE(GetWaypoint(slot));
  }
  EXPECT_EQ(RouteNames(0), "A B");
  EXPECT_EQ(TargetName(), "");
}

TEST_F(WaypointScreens, AGoToAsksBeforeItReplacesAnother) {
  const auto goTo = [&](std::string_view name) {
    screen.Do([name] { StartGoto(TheDesktop().Add<TitledDialog>("List"), name, kMuseum, GotoQuestion::Skip); });
  };
  goTo("Old Granary Hall");
  EXPECT_EQ(TargetName(), "Old Granary Hall");
  EXPECT_TRUE(screen.Front<RecordingPage>());
  goTo("Somewhere else");
  screen.ExpectTexts({"already exist,", "Somewhere ?"});
  AnswerQuestion(screen, Answer::No);
  EXPECT_EQ(TargetName(), "Old Granary Hall");
  EXPECT_TRUE(screen.Front<TitledDialog>());

  CancelGoTo();
  screen.Do([slot = AddAt("GATE", 50, 0)] { StartGoto(TheDesktop().Add<TitledDialog>("List"), slot); });
  screen.ExpectTexts({"Goto", "GATE?"});
  AnswerQuestion(screen, Answer::Yes);
  EXPECT_EQ(TargetName(), "GATE");
}

TEST_F(WaypointScreens, ProjectsInEveryUnitAndAcrossTheDateLine) {
  const struct {
    const char* name;
    LatLon start;
    AngleUnit unit;
    const char* distance;
    const char* bearing;
    LatLon expected;  ///< By GeodSolve -e 6371000 0
  } cases[] = {
      {"PRJ001", Degrees(49.2, 9.9), AngleUnit::Degrees, "001250", "03025", Degrees(49.2970757379, 9.9868403874)},
      {"PRJ002", Degrees(-17, 179.9), AngleUnit::Mils, "010000", "160000", Degrees(-16.9978422306, -179.1595940285)},
  };
  WriteSettings(setting::PrimaryDatum, kShiftedDatum);
  for (const auto& c : cases) {
    WriteSettings(setting::AngleUnit, c.unit);
    DeliverFix(c.start);
    Run(CommandId::Projection);
    screen.Press(Key::Down);
    Enter(c.distance);
    Enter(c.bearing);
    screen.Press({Key::Down, Key::Down, Key::Enter});
    screen.ExpectTexts({c.name, "Waypoint Projection"});
    screen.Press(Key::Enter);
    EXPECT_LT(MetresBetween(Stored(c.name).position, c.expected), 0.02) << c.name;
  }
}

TEST_F(WaypointScreens, ProjectsFromAWaypointByMagneticNorthOrToTypedCoordinates) {
  const LatLon start = Degrees(47.6, -122.3);
  AddTestWaypoint("PIER", start);
  WriteSettings(setting::NorthReference, NorthReference::Magnetic);
  WriteSettings(setting::SecondaryCoordFormat, CoordinateFormat::LatLon);
  WriteSettings(setting::SecondaryLatLonStyle, LatLonFormat::Deg5);
  Run(CommandId::Projection);
  screen.Press(Key::Enter);
  screen.Choose("PIER");
  screen.Press({Key::Down, Key::Down, Key::Down});
  Enter("47.61");
  screen.Press(Key::Enter);
  screen.ExpectTexts({"1.09km"});

  screen.Press(Key::Up, 2);
  Enter("00000");
  screen.Press({Key::Down, Key::Down, Key::Enter, Key::Enter});
  ASSERT_GT(GetMagneticVariation(start), ToRadians(10));
  EXPECT_NEAR(ComputeDistanceBearing(start, Stored("PRJ001").position).initialCourse, GetMagneticVariation(start),
              1e-5);
}

TEST_F(WaypointScreens, ProjectsAlongTheBearingThatShowsAlsoWhenNoneIsTyped) {
  const LatLon wellington = Degrees(-41.3, 174.8);
  constexpr double kDeclination = 22.6;
  WriteSettings(setting::NorthReference, NorthReference::Magnetic);
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::Deg5);
  DeliverFix(wellington);
  const auto projectOneKilometre = [&](std::string_view name) {
    screen.TapText("0.00km");
    screen.Type("000100");
    screen.Press(Key::Enter);
    screen.TapText("Save");
    screen.Press(Key::Enter);
    return std::remainder(ToDegrees(ComputeDistanceBearing(wellington, Stored(name).position).initialCourse), 360);
  };
  Run(CommandId::Projection);
  screen.ExpectTexts({"0.00°M"});
  EXPECT_NEAR(projectOneKilometre("PRJ001"), kDeclination, 0.5);

  Run(CommandId::Projection);
  screen.Press(Key::Down, 3);
  for (const char* latitude : {"-41.2", "-41.3"}) {
    Enter(latitude);
    screen.Press(Key::Enter);
  }
  screen.ExpectTexts({"337.36°M"});
  EXPECT_NEAR(projectOneKilometre("PRJ002"), 0, 0.1);
}

TEST_F(WaypointScreens, ATextFieldHasHeadingsAndColumns) {
  auto& dialog = screen.Open<TitledDialog>("Details");
  dialog.Add<EditTextField>(dialog.Client(), "\bMuseum\nOld Granary Hall\n\n\tOpen\nMon|Tue|Wed|Thu")
      .SetColumns(3, '|');
  EXPECT_THAT(screen.Texts(),
              testing::ElementsAre("Details", "Museum", "Old Granary Hall", "Open", "Mon", "Tue", "Wed"));
  screen.ExpectTidy("edit-text-field");
}

TEST_F(WaypointScreens, ATextFieldsCursorUnderlinesItsCharacter) {
  auto& dialog = screen.Open<TitledDialog>("Cursor");
  auto& field = dialog.Add<EditTextField>(Rect{20, 100, 219, 130}, "BY THE CRANE");
  const Surface plain = screen.Picture();
  const auto barAt = [&](int position) {
    field.SetCursorPosition(position);
    const Surface& picture = screen.Picture();
    std::vector<Point> bar;
    for (int i = 0; i < std::ssize(plain.Pixels()); ++i) {
      if (picture.Pixels()[i] != plain.Pixels()[i]) bar.push_back({i % kScreenWidth, i / kScreenWidth});
    }
    return bar;
  };
  for (const int position : {0, 13}) EXPECT_TRUE(barAt(position).empty()) << position;
  const std::vector<Point> bar = barAt(8);
  screen.ExpectTidy("edit-text-field-cursor");
  const FontId font = field.Style().font;
  ASSERT_EQ(std::ssize(bar), 2 * TextWidth("C", font));
  EXPECT_EQ(bar.front().x - barAt(1).front().x, TextWidth("BY THE ", font));
}

}  // namespace
}  // namespace plotvista::test
