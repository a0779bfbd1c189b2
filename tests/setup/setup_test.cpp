#include <gmock/gmock.h>

#include "base/angles.h"
#include "core/coords/position_text.h"
#include "core/navigate/simulator.h"
#include "core/store/fix_store.h"
#include "core/store/memory_file.h"
#include "core/store/status_word.h"
#include "core/store/user_geodesy.h"
#include "core/store/waypoint_store.h"
#include "core/values/date_time.h"
#include "core/values/headings.h"
#include "core/values/lengths.h"
#include "forms/position_rows.h"
#include "mapstore/map_store.h"
#include "platform/time/device_clock.h"
#include "receiver/positioning.h"
#include "setup/language_screen.h"
#include "setup/receiver_mode_screen.h"
#include "setup/setup_menu_screen.h"
#include "surveydata/control_points.h"
#include "surveydata/site_descriptions.h"
#include "tests/support/maps/map_members.h"
#include "tests/support/receiver/link_spies.h"
#include "tests/support/shell/test_shell.h"

namespace plotvista::test {
namespace {

class SetupTest : public testing::Test, public TestShell {
 protected:
  SetupTest() { screen.Open<SetupMenuScreen>(); }

  void Choose(std::initializer_list<std::string_view> rows) {
    for (const std::string_view row : rows) screen.Choose(row);
  }

  /// Types over the masked fields of the row's entry screen.
  void Enter(std::string_view row, std::initializer_list<std::string_view> lines) {
    screen.Choose(row);
    for (const std::string_view line : lines) {
      screen.Type(line);
      screen.Press(Key::Enter);
    }
  }

  void LeaveAndRestart() {
    while (screen.Front<FormScreen>()) screen.Press(Key::Escape);
    ASSERT_TRUE(Restart());
  }

  void AnswerYes() { screen.TapText("Yes"); }

  MapStore maps;
  HostSpy host;
  Positioning positioning{{.host = host}};
  TestScreen screen{Time()};
};

TEST_F(SetupTest, ChoicesChangeWhatIsShownAndSurviveARestart) {
  Choose({"Time Format", "UTC", "Nav Units", "Units", "mi/feet/mph/acres"});
  screen.Press(Key::Escape);
  Choose({"Nav Screens", "Compass"});
  LeaveAndRestart();
  EXPECT_EQ(FormatGpsDateTime(kStartTime).Short(), "115942U 26DEC26");
  EXPECT_THAT(FormatDistance(100, ReadSettings(setting::DistanceUnit)), testing::HasSubstr("328"));
  EXPECT_FALSE(ReadSettings(setting::PageMask).Has(PageBit::Compass));
}

TEST_F(SetupTest, EveryUnitThatIsOfferedIsTheOneInUseOnceItIsChosen) {
  Choose({"Nav Units"});
  for (const char* row : {"Distance", "Speed", "Elevation", "Area", "Bearing"}) {
    screen.Choose(row);
    const std::vector<std::string> units = screen.ListRows();
    screen.Press(Key::Escape);
    for (const std::string& unit : units) {
      Choose({row, unit, row});
      EXPECT_EQ(screen.FocusedText(), unit);
      screen.Press(Key::Escape);
    }
  }
}

TEST_F(SetupTest, ANationalGridBringsItsOwnDatumAndTakesItAlong) {
  const auto expectDatum = [this](const char* datum, std::initializer_list<std::string_view> choices) {
    Choose(choices);
    EXPECT_TRUE(screen.Shows(datum)) << *(choices.end() - 1);
  };
  Choose({"Coord System", "Secondary"});
  expectDatum("SWISS", {"Format", "Swiss"});
  EXPECT_EQ(ReadSettings(setting::PrimaryDatum), kWgs84DatumIndex);
  expectDatum("IRELA", {"Format", "Irish"});
  expectDatum("WGS84", {"Format", "Lat/Lon"});

  // Another one has been chosen for itself.
  expectDatum("TOKYO", {"Map Datum", "TOKYO", "Format", "UTM"});
  expectDatum("TOKYO", {"Format", "Swiss", "Map Datum", "TOKYO", "Format", "Swiss"});
  expectDatum("TOKYO", {"Format", "User Grid"});
  expectDatum("GRB36", {"Map Datum", "GRB36", "Format", "OSGB", "Format", "Lat/Lon"});
  expectDatum("WGS84", {"Format", "Swiss", "Format", "Lat/Lon"});
}

TEST_F(SetupTest, AGridsZonesAreNamedAsItWritesThem) {
  Choose({"Coord System", "Primary", "Format", "French", "Zone", "IV", "Format", "German", "Zone", "6"});
  EXPECT_EQ(ReadSettings(setting::PrimaryFrenchZone), 3);
  EXPECT_EQ(ReadSettings(setting::PrimaryGermanZone), 4);
}

TEST_F(SetupTest, TheGridTypeChoosesTheLetteringOfMgrsSquares) {
  const auto square = [] {
    return FormatPosition(Degrees(35.5, 139.5), ReadCoordinateSystem(PositionDisplay::Primary)).value()[0];
  };
  Choose({"Coord System", "Primary", "Format", "MGRS", "Map Datum", "TOKYO", "Grid Type", "3"});
  screen.ExpectTidy("setup-mgrs");
  EXPECT_THAT(square(), testing::HasSubstr("54SUE"));
  Choose({"Grid Type", "1"});
  EXPECT_THAT(square(), testing::HasSubstr("54SUQ")) << "ten rows on";
}

TEST_F(SetupTest, AValueOutOfRangeIsRefusedAndChangesNothing) {
  Choose({"Coord System", "Primary", "Map Datum", "User Datum", "User Datum"});
  const DatumRecord before = GetUserDatum(PositionDisplay::Primary);
  Enter("S-M Axis  (meters)", {"7"});
  screen.ExpectTexts({"6300000.000", "6400000.000"});
  screen.Press({Key::Enter, Key::Escape});
  EXPECT_EQ(GetUserDatum(PositionDisplay::Primary), before);

  Enter("Delta X  (meters)", {"87"});
  screen.ExpectTidy("setup-user-datum");
  LeaveAndRestart();
  EXPECT_EQ(GetDisplayDatum(PositionDisplay::Primary).dX, -87) << "the way back from WGS84";
}

TEST_F(SetupTest, AProjectionThatIsOnlyConfirmedKeepsItsGridType) {
  Choose({"Coord System", "Primary", "Format", "User Grid", "User Grid", "Projection", "Lambert con"});
  Choose({"Grid Type", "1 Standard Par", "Projection", "Lambert con"});
  screen.ExpectTexts({"1 Standard Par"});
}

TEST_F(SetupTest, AUserGridWithTheConstantsOfAUtmZoneGivesItsCoordinates) {
  Choose({"Coord System", "Primary", "Format", "User Grid", "User Grid"});
  Enter("Longitude of origin", {"009"});
  Enter("Scale factor", {"0.9996"});
  Enter("False east at origin", {"500000"});
  screen.ExpectTidy("setup-user-grid");
  screen.Choose("Save");
  const PositionLines lines = *FormatPosition(Degrees(49.2, 9.9), ReadCoordinateSystem(PositionDisplay::Primary));
  // GeoConvert -u: 32n 565563.906 5450079.039
  EXPECT_THAT(lines[0] + lines[1], testing::ContainsRegex("565563.90.*5450079.0[34]"));
}

TEST_F(SetupTest, ASouthernUtmPositionAndTheClockCanBeTypedIn) {
  WriteSettings(setting::PrimaryCoordFormat, CoordinateFormat::Utm);
  WriteSettings(setting::TimeFormat, TimeFormat::Utc);
  Choose({"Initialize", "Sydney", "Position"});
  EXPECT_EQ(screen.FocusedText(), "South");
  screen.Press(Key::Enter);
  screen.ExpectTidy("setup-position-entry");
  screen.Type("55");  // One zone further west
  screen.Press(Key::Enter, 2);
  const WeekTime before = GetGpsTime();
  Enter("Date", {"24"});
  Enter("Time", {"11:59"});  // As it is shown
  screen.ExpectTidy("setup-initialise");
  screen.Choose("OK");

  ASSERT_TRUE(GetCurrentFix());
  EXPECT_NEAR(ToDegrees(GetCurrentFix()->position.latitude), -33.87, 1e-6);
  EXPECT_EQ(FormatGpsDateTime(GetGpsTime()).Date(), "24 DEC 26");
  EXPECT_NEAR(GetGpsTime() - before, -2 * kSecondsPerDay, 1) << "the seconds may have been right";
  EXPECT_NEAR(UtcToGps(GetSystemTimeAsGps()) - GetGpsTime(), 0, 1);
}

TEST_F(SetupTest, SteppingThroughAPositionDoesNotRoundIt) {
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::DegMin2);
  GeodeticPosition position{Degrees(9.12345678, -5.87654321)};
  const LatLon before = position.latLon;
  AddPositionRows(screen.Open<FormScreen>("Form"), Bind(position));
  screen.Press(Key::Enter, 3);
  ASSERT_TRUE(screen.Front<FormScreen>());
  EXPECT_NEAR(position.latLon.latitude, before.latitude, 1e-10);
  EXPECT_NEAR(position.latLon.longitude, before.longitude, 1e-10);
  screen.Press(Key::Escape);
}

TEST_F(SetupTest, TheSimulatorNeedsAPositionAndConsent) {
  Choose({"Simulate", "Simulate", "Auto"});
  screen.ExpectTexts({"needed for"});
  screen.Press(Key::Enter);
  DeliverFix(Degrees(49.2, 9.9));
  Choose({"Simulate", "User"});
  AnswerYes();
  EXPECT_TRUE(HasStatus(Status::SimulatorRunning));
  Choose({"Simulate", "Off"});
  EXPECT_FALSE(HasStatus(Status::SimulatorRunning));
}

TEST_F(SetupTest, TheSimulatorsHeadingIsTypedAsThePagesShowIt) {
  WriteSettings(setting::AngleUnit, AngleUnit::Mils);
  WriteSettings(setting::NorthReference, NorthReference::Magnetic);
  const LatLon capeTown = Degrees(-33.9, 18.4);
  DeliverFix(capeTown);
  Choose({"Simulate", "Simulate", "User"});
  AnswerYes();
  Enter("Heading", {"1600"});
  screen.ExpectTidy("setup-simulator");
  EXPECT_NEAR(SimulatorState::Instance().options.heading, kHalfPi + GetMagneticVariation(capeTown), 0.001);
  Enter("Heading", {"6400"});
  screen.ExpectTexts({"Heading Invalid"});
}

TEST_F(SetupTest, NmeaOutputSaysWhenItHasNoPort) {
  Choose({"NMEA output", "NMEA output"});
  screen.ExpectTexts({"Cannot open", "COM port"});
}

TEST_F(SetupTest, StorageNeedsACardAndClearingNeedsAYes) {
  WriteSettings(setting::DataVolume, DataVolume::Internal);
  Choose({"Storage", "SD Card"});
  screen.ExpectTexts({"No SD card."});
  screen.Press(Key::Enter);
  EXPECT_EQ(ReadSettings(setting::DataVolume), DataVolume::Internal);

  AddTestWaypoint("HOME", Degrees(1, 2));
  ASSERT_TRUE(SaveMemoryFile());
  Choose({"Clear Memory", "Wpts/Routes"});
  screen.Press(Key::Enter);
  EXPECT_EQ(CountUserWaypoints(), 1);
  screen.Choose("Wpts/Routes");
  AnswerYes();
  EXPECT_EQ(CountUserWaypoints(), 0);
  ASSERT_TRUE(Restart());
  EXPECT_EQ(CountUserWaypoints(), 0) << "also after a kill";
}

TEST_F(SetupTest, OnlyASoundMapIsChosenAndThatRestartsTheProgram) {
  WriteText(PathOf("broken.imi"), "no map");
  WriteContainer("town.imi", {TextMember("add_maps.cfg", "1 town.ini")});
  Choose({"Select Map", "Detail Map", "broken.imi"});
  screen.ExpectTexts({"Invalid", "broken.imi"});
  screen.Press(Key::Enter);
  FillVolume(Volume::Internal);
  Choose({"Detail Map", "town.imi"});
  screen.ExpectTexts({"Could Not", "be Saved", "volume is full"});
  screen.Press(Key::Enter);
  EXPECT_FALSE(shell.IsRestartRequested());
  FillVolume(Volume::Internal, 1'000'000);
  Choose({"Detail Map", "town.imi"});
  EXPECT_TRUE(shell.IsRestartRequested());
  ASSERT_TRUE(Restart());
  EXPECT_EQ(ReadSettings(setting::DetailMapName), "town.imi");
}

TEST_F(SetupTest, ABaseMapNamedLikeADetailMapIsOfferedAsABaseMap) {
  WriteContainer("basemap.imi", {TextMember("meta.cfg", "")});
  Choose({"Select Map", "Basemap", "basemap.imi"});
  EXPECT_EQ(ReadSettings(setting::BaseMapName), "basemap.imi");
}

TEST_F(SetupTest, ContrastChangesThePicture) {
  Choose({"Contrast", "0"});
  EXPECT_THAT(screen.Picture().Pixels(), testing::Not(testing::Contains(colour::White)));
}

TEST_F(SetupTest, TheReceiverModeSwitchesTheSurveyMenus) {
  screen.Open<ReceiverModeScreen>();
  Choose({"Receiver Mode", "Real-time"});
  EXPECT_TRUE(HasStatus(Status::SurveyModeFlag));
  Choose({"Receiver Mode", "Navigate"});
  EXPECT_FALSE(HasStatus(Status::SurveyModeFlag));
}

TEST_F(SetupTest, PostProcessingModeRecordsAndHoldsTheStorageUntilItIsLeft) {
  InsertCard();
  screen.Open<ReceiverModeScreen>();
  Choose({"Receiver Mode", "Post-processing"});
  ASSERT_TRUE(TheRawDataRecorder().IsRecording());
  ASSERT_TRUE(TheRawDataRecorder().StartRawDataSession());
  Choose({"Receiver Mode", "Post-processing"});
  EXPECT_TRUE(TheRawDataRecorder().FileName()) << "the same mode again ends nothing";
  screen.Press(Key::Escape);
  Choose({"Storage", "SD Card"});
  screen.ExpectTexts({"Cannot change", "another", "Receiver Mode"});
  screen.ExpectTidy("setup-storage-while-logging");
  EXPECT_EQ(ReadSettings(setting::DataVolume), DataVolume::Internal);

  screen.Press(Key::Enter);
  TheBaseOutput().StartBaseCorrectionOutput();
  screen.Open<ReceiverModeScreen>();
  Choose({"Receiver Mode", "Navigate"});
  AnswerYes();
  EXPECT_FALSE(TheRawDataRecorder().IsRecording());
  EXPECT_FALSE(TheBaseOutput().IsRunning()) << "no menu line would be left to stop it";
}

TEST_F(SetupTest, TheSurveysListsAreClearedOneByOne) {
  ASSERT_TRUE(StoreControlPoint({"0001", "Church", {}}) && AddSiteDescription("Church"));
  Choose({"Clear Memory", "Control Points"});
  AnswerYes();
  EXPECT_TRUE(GetControlPoints().empty());
  EXPECT_EQ(GetSiteDescriptions().size(), 1u);
  screen.Choose("Site Descriptions");
  AnswerYes();
  EXPECT_TRUE(GetSiteDescriptions().empty());
}

TEST_F(SetupTest, EveryPageFitsInEveryLanguage) {
  for (int language = 0; language < static_cast<int>(Language::Custom); ++language) {
    WriteSettings(setting::Language, language);
    screen.Do(ApplyLanguageSetting);
    const int pages = static_cast<int>(screen.ListRows().size()) - 3;  // Without the other programs.
    screen.Press(Key::Home);
    for (int page = 0; page < pages; ++page, screen.Press({Key::Escape, Key::Down})) {
      screen.ExpectTidy("setup-menu-" + std::to_string(language));
      screen.Press(Key::Enter);
      screen.ExpectTidy("setup-" + std::to_string(language) + "-" + std::to_string(page));
    }
  }
}

}  // namespace
}  // namespace plotvista::test
