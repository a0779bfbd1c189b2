#include <gmock/gmock.h>

#include <sstream>

#include "base/text.h"
#include "core/alarms/alarms.h"
#include "core/coords/format_table.h"
#include "core/navigate/clear_memory.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "navscreens/waypoints/pending_waypoint.h"
#include "shell/alarms/alarm_popup.h"
#include "shell/screens/navigation_page.h"
#include "surveydata/control_points.h"
#include "tests/support/app/test_app.h"
#include "tests/support/geodesy/judges.h"
#include "tests/support/shell_command.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

/// The numbers of a text, whatever stands between them.
std::vector<double> NumbersIn(std::string text) {
  for (char& c : text) {
    if (!IsDigit(c) && c != '.' && c != '-') c = ' ';
  }
  std::istringstream numbers(text);
  return {std::istream_iterator<double>(numbers), std::istream_iterator<double>()};
}

/// Values are typed by keys into the whole program, as a user writes them down, and judged by what they do.
class TypedValues : public testing::Test, public TestApp {
 protected:
  static constexpr LatLon kHere{ToRadians(49.2), ToRadians(9.9)};
  static constexpr int kTokyoDatum = 70;

  TypedValues() {
    WithStoredData([] {
      WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
      WriteSettings(setting::NorthReference, NorthReference::True);
      WriteSettings(setting::ShowMapTips, false);
    });
    StartAtPage(PageId::Position);
    DeliverFix(kHere);
  }

  void Choose(std::initializer_list<std::string_view> rows) {
    for (const std::string_view row : rows) Screen().Choose(row);
  }

  void Open(std::string_view menuLine, std::initializer_list<std::string_view> rows = {}) {
    ChooseFromMenu(Screen(), menuLine);
    Choose(rows);
  }

  void Enter(std::string_view row, std::initializer_list<std::string_view> lines) {
    Screen().Choose(row);
    for (const std::string_view line : lines) {
      Screen().Type(line);
      Screen().Press(Key::Enter);
    }
  }

  void BackToThePage() {
    while (!Screen().Front<NavigationPage>()) Screen().Press(Key::Escape);
    Screen().Refresh();
  }

  /// What the Position page shows in the primary format.
  std::array<std::vector<double>, 2> ShownPosition() {
    BackToThePage();
    const std::vector<std::string> texts = Screen().Texts();
    return {NumbersIn(texts[0]), NumbersIn(texts[1])};
  }

  /// Types over the location of the first waypoint, or only steps through it.
  void EditLocation(std::initializer_list<std::string_view> lines) {
    Open("GOTO");
    Screen().Press(Key::Enter, 2);
    ChooseFromMenu(Screen(), "Edit WPT");
    Screen().Press(Key::Down, 3);
    Screen().Press(Key::Enter);
    for (const std::string_view line : lines) {
      Screen().Type(line);
      Screen().Press(Key::Enter);
    }
    Screen().TapText("Save");
    BackToThePage();
  }

  /// Marks a waypoint and types its location, and perhaps its elevation, over the present ones.
  WaypointRecord Mark(std::string_view first, std::string_view second, std::string_view elevation = "") {
    Screen().Press(Key::Mark);
    Screen().Press(Key::Down, 3);
    Screen().Press(Key::Enter);
    Screen().Type(first);
    Screen().Press(Key::Enter);
    Screen().Type(second);
    Screen().Press(Key::Enter, 2);
    Screen().Type(elevation);
    Screen().Press(Key::Enter);
    Screen().TapText("Save");
    EXPECT_TRUE(Screen().Front<NavigationPage>()) << first << ' ' << second;
    return GetWaypoint(GetSortedWaypointList().back()).value();
  }
};

TEST_F(TypedValues, ANumberIsWhatWasTypedOrIsRefused) {
  const struct {
    std::string_view row, typed;
    std::optional<double> meant;
  } cases[] = {
      {"Antenna Height", "1.8", 1.8},
      {"Antenna Height", "12.25", 12.25},
      {"Antenna Height", ".5", 0.5},
      {"Antenna Height", "01931", 1.931},
      {"Antenna Height", "2", 2},
      {"Antenna Height", "193", {}},
      {"Antenna Height", "-1.8", {}},
      {"Antenna Height", "1.23456", {}},
      {"Station ID", "7", 7},
      {"Station ID", "321", 321},
      {"Station ID", "1.5", {}},
      {"Station ID", "12 3", {}},
      {"Ellipsoidal Elevation", "58", 58},
      {"Ellipsoidal Elevation", "+442.100", 442.1},
      {"Ellipsoidal Elevation", "442.1", 442.1},
      {"Ellipsoidal Elevation", "-12.5", -12.5},
      {"Ellipsoidal Elevation", "7.25", 7.25},
      {"Ellipsoidal Elevation", "8192", 8192},
  };
  Open("Base Station");
  const auto shown = [this](std::string_view row) {
    const std::vector<std::string> texts = Screen().Texts();
    return NumbersIn(std::ranges::find(texts, row)[1]).at(0);
  };
  for (const auto& [row, typed, meant] : cases) {
    const double before = shown(row);
    Enter(row, {typed});
    if (!meant) {
      Screen().ExpectTexts({"Invalid"});
      Screen().Press({Key::Enter, Key::Escape});
    }
    EXPECT_EQ(shown(row), meant.value_or(before)) << row << ' ' << typed;
  }
}

/// People tap into a field before they type, also when it is open already.
TEST_F(TypedValues, ATapIntoAFieldChangesNothingAboutWhatIsTypedThen) {
  WriteSettings(setting::AntennaHeight, 1.8);
  WriteSettings(setting::ReceiverId, "OLD1");
  Screen().Press(Key::Survey);
  const auto enter = [this](std::string_view row, std::string_view present, std::string_view typed) {
    Screen().Choose(row);
    Screen().TapText(present);
    Screen().Type(typed);
    Screen().TapText("OK");
  };
  enter("Antenna Height", "1.800", "2");
  EXPECT_EQ(ReadSettings(setting::AntennaHeight), 2);
  enter("Receiver ID", "OLD1", "NEW2");
  EXPECT_EQ(ReadSettings(setting::ReceiverId), "NEW2");

  BackToThePage();
  const struct {
    std::string_view line;
    int taps, linesToConfirm;
    LatLon meant;
  } cases[] = {
      {"12'00", 1, 2, Degrees(8.5, 9.9)},
      {"54'00", 1, 1, Degrees(49.2, 8.5)},
      {"54'00", 2, 1, Degrees(49.2, 8.5)},
  };
  for (const auto& [line, taps, linesToConfirm, meant] : cases) {
    Screen().Press(Key::Mark);
    for (int i = 0; i < taps; ++i) Screen().TapText(line);
    Screen().Type("8 30");
    for (int i = 0; i < linesToConfirm; ++i) Screen().TapText("OK");
    Screen().TapText("Save");
    const auto stored = GetWaypoint(GetSortedWaypointList().back());
    EXPECT_LT(MetresBetween(stored->position, meant), 0.1) << line << ' ' << taps;
  }
}

TEST_F(TypedValues, AnAlarmTakesNothingFromTheNumberThatItInterrupts) {
  Screen().Advance(std::chrono::seconds(16));  // Alarms wait until then.
  AcknowledgeAlarms();
  const auto typeWithAlarms = [this](std::string_view text) {
    for (const char character : text) {
      UpdateFileTransferAlarm(true, "JOB1.QPJ");
      Screen().Advance(std::chrono::seconds(4));  // A pause in the typing
      ASSERT_TRUE(Screen().Front<AlarmPopup>());
      const Key edit = character == '\b' ? Key::Backspace : character == '<' ? Key::Left : Key::None;
      edit == Key::None ? Screen().Type({&character, 1}) : Screen().Press(edit);
      EXPECT_FALSE(Screen().Front<AlarmPopup>());
      UpdateFileTransferAlarm(false);
    }
    Screen().Press(Key::Enter);
  };
  Screen().Press(Key::Survey);
  Screen().Choose("Antenna Height");
  typeWithAlarms("1.29\b5<<8");
  EXPECT_DOUBLE_EQ(ReadSettings(setting::AntennaHeight), 1.85);
  Screen().Choose("Site Description");
  typeWithAlarms("Mast, going down");  // Some of its letters are function keys elsewhere.
  EXPECT_EQ(ReadSettings(setting::SiteDescription), "Mast, going down");
  Choose({"Antenna", "SHMP Offset"});
  typeWithAlarms("-0.25");
  EXPECT_DOUBLE_EQ(ReadSettings(setting::AntennaShmpOffset), -0.25);
}

TEST_F(TypedValues, ALetterNeitherClosesAMessageUnreadNorTheScreensThatItInterrupts) {
  Screen().Press({Key::Mark, Key::Down, Key::Right, Key::Enter});
  Screen().Type("Po");
  Screen().Do([] { ShowError("0001: Float"); });  // As when a point's occupation ends meanwhile
  Screen().Type("int");                           // "n" and "t" are function keys elsewhere.
  Screen().Tap({120, 250});                       // The "H" of the input panel, until then
  Screen().ExpectTidy("message-while-typing");
  Screen().ExpectTexts({"0001: Float"});
  Screen().Press(Key::Enter);
  Screen().Type("int");
  Screen().Press(Key::Enter);
  Screen().TapText("Save");
  EXPECT_TRUE(FindWaypointByName("Point"));
}

TEST_F(TypedValues, ABaseStationStandsAtTheCurrentPositionUntilAnotherIsTyped) {
  WriteSettings(setting::PrimaryDatum, 70);  // Tokyo
  Open("Base Station");
  const auto usesCurrentPosition = [this] {
    const std::vector<std::string> texts = Screen().Texts();
    return std::ranges::find(texts, "Current Position")[1];
  };
  Enter("Position", {"", ""});
  Enter("Ellipsoidal Elevation", {""});
  EXPECT_EQ(usesCurrentPosition(), "On");
  Enter("Ellipsoidal Elevation", {"58"});
  EXPECT_EQ(usesCurrentPosition(), "Off");
}

TEST_F(TypedValues, ABaseStationsElevationIsBelowTheAntennaUntilItIsTyped) {
  DeliverFix(MakeFix(kHere, 400));
  WriteSettings(setting::PrimaryDatum, kTokyoDatum);
  WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
  Open("Base Station");
  const auto elevation = [this] {
    const std::vector<std::string> texts = Screen().Texts();
    return NumbersIn(std::ranges::find(texts, "Ellipsoidal Elevation")[1]).at(0);
  };
  Enter("Antenna Height", {"1"});
  Enter("Position", {"491201", ""});
  const double before = elevation();
  Enter("Antenna Height", {"2.5"});
  EXPECT_NEAR(elevation(), before - 1.5, 0.0011);
  Enter("Ellipsoidal Elevation", {"58"});
  Enter("Antenna Height", {"1"});
  EXPECT_EQ(elevation(), 58);
}

TEST_F(TypedValues, APublishedDatumPutsThePositionWhereProjDoes) {
  Open("Setup", {"Coord System", "Primary", "Map Datum", "User Datum", "User Datum"});
  for (const auto& [row, typed] :
       std::initializer_list<std::pair<std::string_view, std::string_view>>{{"S-M Axis  (meters)", "6377397.155"},
                                                                            {"Inverse Flattening", "299.1528128"},
                                                                            {"Delta X  (meters)", "598.1"},
                                                                            {"Delta Y  (meters)", "73.7"},
                                                                            {"Delta Z  (meters)", "+418.2"},
                                                                            {"Rotation X (sec)", ".202"},
                                                                            {"Rotation Y (sec)", "0.045"},
                                                                            {"Rotation Z (sec)", "-2.455"},
                                                                            {"Scale factor (ppm)", "6.7"}}) {
    Enter(row, {typed});
  }
  Screen().ExpectTidy("typed-datum");
  const Rows judged = AskForNumbers(
      "cct -d 9 +proj=pipeline +step +proj=cart +ellps=WGS84 +step +inv +proj=helmert +x=598.1 +y=73.7 +z=418.2 "
      "+rx=0.202 +ry=0.045 +rz=-2.455 +s=6.7 +exact +convention=coordinate_frame +step +inv +proj=cart +ellps=bessel",
      {{9.9, 49.2, 400, 0}});
  DeliverFix(MakeFix(kHere, 400));
  const auto [latitude, longitude] = ShownPosition();
  const auto degrees = [](const std::vector<double>& parts) {
    return parts.at(0) + parts.at(1) / 60 + parts.at(2) / 3600;
  };
  // To a centimetre: the other way round, the parameters are those with their signs changed only nearly.
  EXPECT_NEAR(degrees(latitude), judged[0][1], 1.5e-7);
  EXPECT_NEAR(degrees(longitude), judged[0][0], 1.5e-7);
  EXPECT_NEAR(NumbersIn(Screen().Texts()[2]).at(0), judged[0][2], 0.01);
}

TEST_F(TypedValues, AUserGridIsTakenAndReadAsProjDoesOnBothSidesOfTheEquator) {
  const struct {
    std::string_view longitude, scale, east, north;
    LatLon place;
    std::string_view proj;
    std::initializer_list<std::pair<std::string_view, std::string_view>> lambert = {};
  } grids[] = {
      {"173", "0.9996", "1600000", "10000000", Degrees(-41.3, 174.8),
       "+lon_0=173 +k=0.9996 +x_0=1600000 +y_0=10000000"},
      {"153", "0.9996", "500000", "10000000", Degrees(-33.87, 151.2), "+lon_0=153 +k=0.9996 +x_0=500000 +y_0=10000000"},
      {"177W", ".9996", "500000", "10000000", Degrees(-14.3, -178.1),
       "+lon_0=-177 +k=0.9996 +x_0=500000 +y_0=10000000"},
      {"+75", "0.9996", "500000", "+10000000", Degrees(-49.35, 74), "+lon_0=75 +k=0.9996 +x_0=500000 +y_0=10000000"},
      {"9", "1", "-20000", "0", Degrees(49.2, 9.1), "+lon_0=9 +x_0=-20000"},
      {"79W",
       "1",
       "2000000",
       "0",
       Degrees(35.6, -82.5),
       "+lat_1=36.5 +lat_2=34.25 +lat_0=33.75 +lon_0=-79 +x_0=609600 +to_meter=0.3048",
       {{"latitude of parallel1", "36 30"},
        {"latitude of parallel2", "34 15"},
        {"Latitude of origin", "33 45"},
        {"Unit to meters conv", "0.3048"}}},
  };
  for (const auto& [longitude, scale, east, north, place, proj, lambert] : grids) {
    Open("Setup", {"Coord System", "Primary", "Format", "User Grid", "User Grid"});
    if (lambert.size() != 0) Choose({"Projection", "Lambert con"});
    for (const auto& [row, typed] : lambert) Enter(row, {typed});
    Enter("Longitude of origin", {longitude});
    Enter("Scale factor", {scale});
    Enter("False east at origin", {east});
    Enter("False north at origin", {north});
    Screen().Press(Key::Escape);
    Screen().ExpectTidy("typed-grid-question");
    AnswerQuestion(Screen(), Answer::Yes);
    DeliverFix(place);

    const LatLon peg = Offset(place, 300, -200);
    const Rows judged = ProjectWithProj((lambert.size() == 0 ? "+proj=tmerc " : "+proj=lcc ") + std::string(proj),
                                        kWgs84Ellipsoid, {place, peg});
    const auto [easting, northing] = ShownPosition();
    ASSERT_TRUE(easting.size() == 1 && northing.size() == 1) << testing::PrintToString(Screen().Texts());
    EXPECT_NEAR(easting[0], judged[0][0], 0.002);
    EXPECT_NEAR(northing[0], judged[0][1], 0.002);
    const WaypointRecord marked = Mark(Format("%.3f", judged[1][0]), Format("%.3f", judged[1][1]));
    EXPECT_LT(MetresApart(marked.position, peg), 0.003) << longitude;
  }
}

TEST_F(TypedValues, MgrsPositionsCanBeTypedInEveryZone) {
  for (const CoordinateFormat format : {CoordinateFormat::Mgrs, CoordinateFormat::Usng}) {
    WriteSettings(setting::PrimaryCoordFormat, format);
    for (int zone = 1; zone <= 60; zone += zone < 10 ? 2 : 17) {
      const double latitude = zone % 4 == 1 ? -35.3 : 20.7;
      const double longitude = 6 * zone - 184.2;
      const std::string reference =
          AskForLines("GeoConvert -m -p 0", {{latitude, longitude}}).at(0);  // "04QFJ1234567890"
      const std::string_view digits = std::string_view(reference).substr(5);
      const std::string typed = std::string(digits.substr(0, 5)) + ' ' + std::string(digits.substr(5));
      const WaypointRecord marked = Mark(reference.substr(zone == 3, 5 - (zone == 3)), typed, "-12.5");
      EXPECT_LT(MetresApart(marked.position, Degrees(latitude, longitude)), 1.5) << reference;
      EXPECT_NEAR(marked.altitude, -12.5, 1e-4);
    }
  }
}

TEST_F(TypedValues, AProjectedWaypointLiesAtTheTypedDistanceAndBearing) {
  const auto type = [this](std::string_view text) {  // The focus then moves on.
    Screen().Press(Key::Enter);
    Screen().Type(text);
    Screen().Press(Key::Enter);
  };
  Open("Projection");
  Screen().Press(Key::Down, 2);
  type("135.5");
  Screen().Press(Key::Enter, 3);  // Through both lines of the position
  Screen().Press(Key::Up, 2);
  type("0.05");  // Kilometres; from now on the field is in metres.
  Screen().Press(Key::Up);
  type("1234.56");
  Screen().ExpectTexts({"1.23km", "135.50°T"});
  type("45.25");
  Screen().Press(Key::Up, 2);
  type("");
  Screen().ExpectTidy("typed-projection");
  Screen().TapText("Save");
  Screen().TapText("Save");
  const RouteLeg leg = ComputeDistanceBearing(kHere, GetWaypoint(FindWaypointByName("PRJ001").value())->position);
  EXPECT_NEAR(leg.length, 1234.56, 0.01);
  EXPECT_NEAR(ToDegrees(leg.initialCourse), 45.25, 0.001);
}

TEST_F(TypedValues, ADistanceThatIsTypedAsItIsShownIsNoLongerTheFinerOne) {
  Open("Projection");
  Screen().Press(Key::Down);
  for (const std::string_view typed : {"0.05", "1234.56", "1.23"}) {  // Metres below a kilometre
    Screen().Press(Key::Enter);
    Screen().Type(typed);
    Screen().Press({Key::Left, Key::Enter, Key::Up});
  }
  Screen().TapText("Save");
  Screen().TapText("Save");
  const WaypointRecord projected = GetWaypoint(FindWaypointByName("PRJ001").value()).value();
  EXPECT_NEAR(ComputeDistanceBearing(kHere, projected.position).length, 1230, 0.01);
}

TEST_F(TypedValues, APlaceThatIsOnlyLookedAtStaysWhereItIs) {
  const LatLon kansas = Degrees(39.0123456789, -98.0123456789);
  const int slot = AddTestWaypoint("KANSAS", kansas);
  ASSERT_TRUE(StoreControlPoint({"PIL1", "", GeodeticPosition{kansas, 0}}));
  for (const CoordinateFormat format : {CoordinateFormat::LatLon, CoordinateFormat::Swiss, CoordinateFormat::Osgb,
                                        CoordinateFormat::French, CoordinateFormat::Mgrs}) {
    WriteSettings(setting::PrimaryCoordFormat, format);
    WriteSettings(setting::PrimaryDatum, FindFormat(format)->ownDatum.value_or(kTokyoDatum));
    EditLocation({"", ""});
    EXPECT_EQ(GetWaypoint(slot)->position, kansas) << static_cast<int>(format);
    EXPECT_EQ(GetWaypoint(slot)->altitude, 0);
    Screen().Press(Key::Survey);
    Choose({"Control Points", "PIL1"});
    Enter("Position", {"", ""});
    BackToThePage();
    EXPECT_LT(MetresApart(GetControlPoint("PIL1")->mark->latLon, kansas), 0.001);
  }
}

TEST_F(TypedValues, AWaypointWithoutAHeightHasNoneOnAnyDatum) {
  WriteSettings(setting::PrimaryDatum, kTokyoDatum);
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::DegMin2);
  const int sent = AddTestWaypoint("SENT", kHere);
  EditLocation({"4830.25", ""});
  EXPECT_EQ(GetWaypoint(sent)->altitude, 0);
  EXPECT_EQ(Mark("4900.00", "00900.00", "0").altitude, 0);
  EXPECT_EQ(PendingWaypoint::AtDefaultPosition().position.height, 0) << "where a projection without a fix starts";
}

TEST_F(TypedValues, AFormThatIsOnlyLookedAtUndoesNoCorrectionOfAHost) {
  const int slot = AddTestWaypoint("PEG", kHere);
  Open("GOTO");
  Screen().Press(Key::Enter, 2);
  ChooseFromMenu(Screen(), "Edit WPT");
  PutWaypoint({.name = "PEG", .position = kHere, .altitude = 123}, slot);
  Screen().TapText("Save");
  EXPECT_EQ(GetWaypoint(slot)->altitude, 123);
}

TEST_F(TypedValues, AnotherDatumAndUnitChosenOverAnOpenWaypointLeaveItWhereItIs) {
  const LatLon peg = Offset(kHere, 100, 100);
  const int slot = AddTestWaypoint("PEG", peg);
  const auto chooseTokyoAndFeet = [this] {
    Open("Setup", {"Coord System", "Primary", "Map Datum", "TOKYO"});
    Screen().Press(Key::Escape, 2);
    Choose({"Nav Units", "Elevation", "Feet"});
    Screen().Press(Key::Escape, 2);
  };
  Open("GOTO");
  Screen().Press(Key::Enter, 2);
  ChooseFromMenu(Screen(), "Edit WPT");
  Screen().TapText("View");
  chooseTokyoAndFeet();
  Screen().Press(Key::Escape);
  Screen().Press(Key::Up, 2);  // From "View" by the message to the elevation
  Screen().Press(Key::Enter);
  Screen().Type("328.084");
  Screen().Press(Key::Enter);
  Screen().TapText("Save");
  BackToThePage();
  const WaypointRecord stored = GetWaypoint(slot).value();
  EXPECT_NEAR(ToDisplayDatum({stored.position, stored.altitude}).height, 100, 0.001);
  EXPECT_LT(MetresApart(stored.position, peg), 0.3) << "the datum's shift depends on the height";

  WriteSettings(setting::PrimaryDatum, kWgs84DatumIndex);
  Open("Projection");
  Screen().Press(Key::Enter, 3);  // The list of waypoints to start from
  chooseTokyoAndFeet();
  while (Screen().Shows("User Waypoint")) Screen().Press(Key::Escape);
  Screen().Press(Key::Down, 3);
  Screen().Press(Key::Enter, 3);
  Screen().TapText("Save");
  Screen().TapText("Save");
  EXPECT_LT(MetresApart(GetWaypoint(FindWaypointByName("PRJ001").value())->position, kHere), 1e-3);
}

TEST_F(TypedValues, ALatitudeIsTypedWithoutRoundingTheLongitude) {
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::DegMin2);
  const int slot = AddTestWaypoint("PEG", Degrees(49.2, 9.912345678));
  EditLocation({"4830.25", ""});
  EXPECT_NEAR(ToDegrees(GetWaypoint(slot)->position.latitude), 48 + 30.25 / 60, 1e-9);
  EXPECT_EQ(GetWaypoint(slot)->position.longitude, ToRadians(9.912345678));
}

TEST_F(TypedValues, ALineOfAGridIsTypedWithoutRoundingTheOther) {
  const LatLon peg = Degrees(49.2004, 9.9);
  const auto project = [](LatLon place) {
    return ProjectWithProj("+proj=tmerc +lon_0=9", kWgs84Ellipsoid, {place})[0];
  };
  const double east = project(peg)[0], north = project(peg)[1];  // 65573 and 5452304
  const struct {
    CoordinateFormat format;
    std::string_view first, second;
    double east, north;
  } cases[] = {
      {CoordinateFormat::German, "5656", "", 65600, north},
      {CoordinateFormat::German, "", "54521", east, 5452100},
      {CoordinateFormat::Mgrs, "32UPV", "", east + 100000 / 0.9996, north},  // From 32UNV
  };
  WriteSettings(setting::PrimaryGermanZone, 1);
  WriteSettings(setting::PrimaryGermanPrecision, 2);
  WriteSettings(setting::PrimaryMgrsPrecision, 2);
  const int slot = AddTestWaypoint("PEG", peg);
  for (const auto& c : cases) {
    WriteSettings(setting::PrimaryCoordFormat, c.format);
    PutWaypoint({.name = "PEG", .position = peg}, slot);
    EditLocation({c.first, c.second});
    const std::vector<double> judged = project(GetWaypoint(slot)->position);
    EXPECT_NEAR(judged[0], c.east, 0.002) << c.first << c.second;
    EXPECT_NEAR(judged[1], c.north, 0.002) << c.first << c.second;
  }
}

TEST_F(TypedValues, APositionThatIsTypedAsItIsShownIsNoLongerTheFinerOne) {
  const LatLon typed = Degrees(49.2, 9.9);
  const LatLon finer{typed.latitude + ToRadians(0.4 / 3600), typed.longitude + ToRadians(0.3 / 3600)};
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::DegMinSec);
  const int slot = AddTestWaypoint("PEG", finer);
  EditLocation({"491200N", "9 54 00E"});
  EXPECT_LT(MetresApart(GetWaypoint(slot)->position, typed), 1e-6);

  ASSERT_TRUE(StoreControlPoint({"PEG1", "", GeodeticPosition{finer, 0}}));
  Screen().Press(Key::Survey);
  Choose({"Control Points", "PEG1"});
  Enter("Position", {"491200N", "181 00 00E"});
  Screen().ExpectTexts({"Invalid"});
  Screen().Press(Key::Enter, 2);  // The latitude stays as typed.
  Screen().Type("9 54 00E");
  Screen().Press(Key::Enter);
  BackToThePage();
  EXPECT_LT(MetresApart(GetControlPoint("PEG1")->mark->latLon, typed), 1e-6);
}

TEST_F(TypedValues, ANewControlPointDoesNotOpenAnotherUnasked) {
  ASSERT_TRUE(StoreControlPoint({"C100", "", GeodeticPosition{kHere, 0}}));
  Screen().Press(Key::Survey);
  Choose({"Control Points"});
  Enter("New", {"C10"});
  Screen().ExpectTexts({"Point C100 already exists. Continue?"});
}

TEST_F(TypedValues, AnEastingIsTypedWithItsZoneAsMapsPrintIt) {
  const struct {
    CoordinateFormat format;
    std::string_view easting, northing;
    std::string proj;
  } cases[] = {
      {CoordinateFormat::Finnish, "3390117.336", "6672241.5N", "+lon_0=27 +x_0=3500000"},
      {CoordinateFormat::German, "3565563.25E", "5450079", "+lon_0=9 +x_0=3500000"},
      {CoordinateFormat::German, "3 565563.25", "5450079", "+lon_0=9 +x_0=3500000"},
  };
  WriteSettings(setting::PrimaryGermanZone, 1);
  for (const auto& [format, easting, northing, proj] : cases) {
    WriteSettings(setting::PrimaryCoordFormat, format);
    const Rows judged = ProjectWithProj("+proj=tmerc " + proj, kWgs84Ellipsoid, {Mark(easting, northing).position});
    EXPECT_NEAR(judged[0][0], easting[1] == ' ' ? 3565563.25 : std::stod(std::string(easting)), 0.002);
    EXPECT_NEAR(judged[0][1], std::stod(std::string(northing)), 0.002);
  }
}

TEST_F(TypedValues, ALimitCanBeTypedInFeet) {
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Feet);
  Open("Base Station", {"Antenna"});
  Enter("SHMP Offset", {"-3.282"});
  Screen().ExpectTexts({"-3.281"});
  Screen().Press({Key::Enter, Key::Escape});
  Enter("SHMP Offset", {"-3.281"});
  EXPECT_DOUBLE_EQ(ReadSettings(setting::AntennaShmpOffset), -1);
}

TEST_F(TypedValues, AnElevationIsThatOfTheGroundBelowTheAntenna) {
  WriteSettings(setting::AntennaHeight, 2);
  Open("Setup", {"Initialize", "Enter Coordinates"});
  Enter("Elevation", {"35.5"});
  Choose({"OK"});
  BackToThePage();
  EXPECT_EQ(NumbersIn(Screen().Texts()[2]).at(0), 35.5);
  Open("Projection");
  Screen().TapText("Save");
  Screen().TapText("Save");
  EXPECT_NEAR(GetWaypoint(FindWaypointByName("PRJ001").value())->altitude, 35.5, 1e-4);
}

TEST_F(TypedValues, WhatIsNotAmongTheChoicesStaysUntilOneIsPicked) {
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Feet);
  Open("Setup", {"Nav Units", "Units"});
  Screen().Press({Key::Enter, Key::Escape});
  BackToThePage();
  EXPECT_EQ(ReadSettings(setting::AltitudeUnit), AltitudeUnit::Feet);

  WriteSettings(setting::AntennaPhaseCenterOffset, 0.5);
  Open("Base Station", {"Antenna", "Antenna Type"});
  Screen().Press(Key::Enter);
  EXPECT_EQ(ReadSettings(setting::AntennaPhaseCenterOffset), 0.5);
  Screen().Press({Key::Down, Key::Enter});
  Screen().ExpectTexts({"Qantrel3 External"});
}

TEST_F(TypedValues, TheSearchShowsAWaypointWhereItsEditorDoes) {
  WriteSettings(setting::PrimaryDatum, kTokyoDatum);
  const int slot = AddTestWaypoint("FUJI", {});
  PutWaypoint({.name = "FUJI", .position = Degrees(35.3606, 138.7274), .altitude = 3800}, slot);
  Open("GOTO");
  Screen().Press(Key::Enter, 3);
  const auto shown = [this] {
    std::vector<std::string> lines = Screen().Texts();
    std::erase_if(lines, [](const std::string& line) { return NumbersIn(line).size() != 3; });
    return lines;
  };
  const std::vector<std::string> found = shown();
  Screen().TapText("Edit WPT");
  EXPECT_EQ(found.size(), 2U);
  EXPECT_EQ(found, shown());
}

TEST_F(TypedValues, AnOutAndBackRouteIsFollowedToItsTurningPoint) {
  for (const double east : {0, 100, -100}) {  // Where the way back ends
    const int home = AddTestWaypoint("HOME", kHere);
    const int peak = AddTestWaypoint("PEAK", Offset(kHere, 2000, 0));
    AddTestRoute(0, {home, peak, AddTestWaypoint("END", Offset(kHere, 0, east))});
    DeliverFix(kHere);
    Open("Routes");
    Screen().Press(Key::Down);
    ChooseFromMenu(Screen(), "Activate Route");
    BackToThePage();
    for (const double north : {20, 1000, 1990}) {
      for (const double side : {2, -2}) {
        DeliverFix(Offset(kHere, north, side));
        EXPECT_EQ(TargetName(), "PEAK") << north << ' ' << side << ' ' << east;
      }
    }
    DeliverFix(Offset(kHere, 2001, 2));
    EXPECT_EQ(TargetName(), "END") << east;
    ClearAllWaypointsAndRoutes();
  }
}

TEST_F(TypedValues, TheArrivalAlarmKeepsToTheDistanceThatItsRowNames) {
  Open("Setup", {"Nav Units", "Units", "mi/feet/mph/acres"});
  BackToThePage();
  Open("Setup", {"Alarms", "Arrival", "300ft"});
  BackToThePage();
  Open("Setup", {"Nav Units", "Units", "km/m/kph/hectares"});
  BackToThePage();
  Screen().Advance(std::chrono::seconds(16));  // Alarms wait until then.
  AcknowledgeAlarms();
  AddTestWaypoint("PEG", Offset(kHere, 96, 0));
  ASSERT_TRUE(GoToWaypoint(0));
  DeliverFix(kHere);
  Screen().Refresh();
  Screen().ExpectTexts({"WITHIN 100m"});
}

/// The map of the demo town after metric units have been chosen.
Surface MetricMap(DistanceUnit unitBefore) {
  TestApp app;
  InstallBuiltMap(ContainerSlot::Base);
  InstallBuiltMap(ContainerSlot::Detail);
  app.WithStoredData([=] {
    WriteSettings(setting::ZoomLevel, 4);
    WriteSettings(setting::DistanceUnit, unitBefore);
  });
  TestScreen& screen = app.StartAtPage(PageId::Map);
  DeliverFix(Degrees(49.2, 9.9));
  screen.Refresh(2);
  ChooseFromMenu(screen, "Setup");
  for (const char* row : {"Nav Units", "Units", "km/m/kph/hectares"}) screen.Choose(row);
  screen.Press(Key::Escape, 2);
  screen.Refresh();
  screen.ExpectTidy("units-changed");
  return screen.Picture();
}

TEST(ChangedUnits, ReachTheContoursAtOnce) {
  EXPECT_TRUE(MetricMap(DistanceUnit::MilesFeet) == MetricMap(DistanceUnit::KilometresMetres));
}

TEST(WithoutAPosition, AGotoFromTheMapsCursorSaysWhatIsMissing) {
  TestApp app;
  app.WithStoredData([] {
    WriteSettings(setting::LanguageChosen, true);
    WriteSettings(setting::StartKind, StartKind::SkipSplash);
    WriteSettings(setting::CurrentPage, PageId::Map);
  });
  TestScreen& screen = app.Start();
  screen.Press(Key::Escape);  // The unit is not initialised.
  ASSERT_TRUE(screen.Front<NavigationPage>()) << testing::PrintToString(screen.Texts());
  screen.Press(Key::Left);
  ChooseFromMenu(screen, "Goto");
  screen.ExpectTexts({"Position fix", "not computed!"});
}

}  // namespace
}  // namespace plotvista::test
