// What the setup pages change, by keys alone, judged on the screen and on the wire.

#include <gmock/gmock.h>

#include <algorithm>

#include "base/angles.h"
#include "core/alarms/alarms.h"
#include "core/editing/route_editing.h"
#include "core/editing/waypoint_editing.h"
#include "core/geodesy/great_circle.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/store/track_log.h"
#include "core/store/user_geodesy.h"
#include "core/store/waypoint_store.h"
#include "forms/form_screen.h"
#include "mapview/world/map_world.h"
#include "platform/registry.h"
#include "platform/time/device_clock.h"
#include "platform/time/gps_time_base.h"
#include "receiver/host/file_commands.h"
#include "surveydata/control_points.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/raster/test_geotiff.h"
#include "tests/support/scenario/scenario.h"
#include "tests/support/storage/mounted_medium.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

class SetupByKeys : public testing::Test, public Scenario {
 protected:
  void OpenSetup(std::initializer_list<std::string_view> rows) {
    Screen().Press(Key::Menu);
    Screen().Choose("Setup");
    for (const std::string_view row : rows) Screen().Choose(row);
  }

  void Leave() {
    while (Screen().Front<FormScreen>()) Screen().Press(Key::Escape);
    Screen().Refresh();
  }

  void Change(std::initializer_list<std::string_view> rows) {
    OpenSetup(rows);
    Leave();
  }

  void ChangeWithConsent(std::initializer_list<std::string_view> rows) {
    OpenSetup(rows);
    Screen().Press({Key::Left, Key::Enter});
    Leave();
  }

  void StartWithReceiver(PageId page) {
    sky::Station station;
    station.track = sky::StandAt(sky::PlaceAt(43.735, 7.42, 60));
    PlugInReceiver(station);
    StartAtPage(page);
    ASSERT_TRUE(RunUntil([] { return HasStatus(Status::PositionAvailable); }));
  }

  void StartInTheDemoTown() {
    InstallBuiltMap(ContainerSlot::Base);
    InstallBuiltMap(ContainerSlot::Detail);
    WithStoredData([] {
      WriteSettings(setting::ZoomLevel, 4);
      WriteSettings(setting::ShowMapTips, false);
      StoreManualFix(MakeFix(Degrees(49.2, 9.9)));
    });
    StartAtPage(PageId::Map).Refresh();
  }

  std::vector<Colour> Picture() {
    const auto pixels = Screen().Picture().Pixels();
    return {pixels.begin(), pixels.end()};
  }

  auto PixelsOf(Colour colour) { return std::ranges::count(Screen().Picture().Pixels(), colour); }
  std::string AllTexts() { return testing::PrintToString(Screen().Texts()); }

  /// What the messages say that come up one after the other.
  std::string CloseMessages() {
    std::string said;
    for (; Screen().Front<MessageDialog>(); Screen().Refresh(2)) {
      said += AllTexts();
      Screen().Press(Key::Enter);
    }
    return said;
  }
};

TEST_F(SetupByKeys, ClosingTheWindowAsksForWhatAnEditorStillHolds) {
  const auto enter = [this](std::initializer_list<std::string_view> lines) {
    for (const std::string_view line : lines) {
      Screen().Type(line);
      Screen().Press(Key::Enter);
    }
  };
  const struct {
    std::string_view question;
    std::function<void()> edit;
    std::function<bool()> isStored;
  } editors[] = {
      {"Save route",
       [this] {
         Screen().Press(Key::Menu);
         for (const char* row : {"Routes", "1 A .. C"}) Screen().Choose(row);
         Screen().Press(Key::Menu);
         Screen().Choose("Delete WPT");
       },
       [] { return GetRoutePoints(0).size() == 2; }},
      {"User Grid",
       [this] {
         OpenSetup({"Coord System", "Primary", "Format", "User Grid", "User Grid", "Projection", "Polyconic"});
       },
       [] { return GetUserGrid(PositionDisplay::Primary).kind == ProjectionKind::Polyconic; }},
      {"No elevation typed",
       [&] {
         Screen().Press(Key::Survey);
         for (const char* row : {"Control Points", "New"}) Screen().Choose(row);
         enter({"NEW1"});
         for (const char* row : {"Enter Coordinates", "Position"}) Screen().Choose(row);
         enter({"434407.5", "0072513.5"});
       },
       [] { return GetControlPoint("NEW1").value().mark.has_value(); }},
  };
  WithStoredData([] {
    const LatLon start = Degrees(43.735, 7.42);
    const int first = AddTestWaypoint("A", start);
    AddTestRoute(0, {first, AddTestWaypoint("B", Offset(start, 0, 500)), AddTestWaypoint("C", Offset(start, 500, 0))});
  });
  for (const auto& editor : editors) {
    StartWithReceiver(PageId::Compass);
    editor.edit();
    Screen().CloseWindow();
    ASSERT_TRUE(IsRunning()) << editor.question;
    Screen().ExpectTexts({editor.question});
    Screen().TapText("Yes");
    EXPECT_FALSE(IsRunning());
    WithStoredData([&] { EXPECT_TRUE(editor.isStored()) << editor.question; });
  }
}

TEST_F(SetupByKeys, NmeaIsSentOnTheChosenPortAndSpeedAlsoAfterARestart) {
  PseudoTerminal listener = PlugInDataPort("COM1:");
  StartWithReceiver(PageId::Compass);
  Change({"NMEA output", "Bits per second", "19200", "NMEA output"});
  const auto expectSentences = [&] {
    RunFor(2s);
    EXPECT_THAT(ReadUntil(listener, "$GPGGA"), HasSubstr("$GPGGA"));
    EXPECT_EQ(listener.BaudRate(), 19200);
  };
  const auto drain = [&] {
    std::array<std::uint8_t, 1024> buffer;
    std::size_t total = 0;
    while (const std::size_t count = listener.Read(buffer, 50ms)) total += count;
    return total;
  };
  expectSentences();

  Exit();
  drain();
  StartAtPage(PageId::Compass);
  ASSERT_TRUE(RunUntil([] { return HasStatus(Status::PositionAvailable); }));
  expectSentences();

  ChangeWithConsent({"Clear Memory", "Reset default"});
  drain();
  RunFor(3s);
  EXPECT_EQ(drain(), 0u);
}

TEST_F(SetupByKeys, NmeaOutputLeavesALineThatCarriesCorrectionsItsSpeed) {
  PseudoTerminal radio = PlugInDataPort("COM1:");
  for (const auto& [name, value] : {std::pair{"ModeIndex", "1"}, {"Baud", "38400"}}) {
    ASSERT_TRUE(Registry::Instance().Write(kDgpsConfigurationKey, name, value));
  }
  StartWithReceiver(PageId::Compass);
  Change({"NMEA output", "NMEA output"});
  RunFor(2s);
  EXPECT_THAT(ReadUntil(radio, "$GPGGA"), HasSubstr("$GPGGA"));
  EXPECT_EQ(radio.BaudRate(), 38400);
  Change({"NMEA output", "Bits per second", "19200"});
  EXPECT_EQ(radio.BaudRate(), 38400);
  Change({"NMEA output", "NMEA output"});
  EXPECT_FALSE(ReadSettings(setting::NmeaOutputOn));
  EXPECT_EQ(radio.BaudRate(), 38400);
}

TEST_F(SetupByKeys, AHostComputerFindsItsSpeedAtTheNextStart) {
  PseudoTerminal host = PlugInDataPort("COM1:");
  StartAtPage(PageId::Compass);
  EXPECT_EQ(host.BaudRate(), 9600);
  Change({"NMEA output", "Baud Rate (PC)", "57600 Baud"});
  EXPECT_EQ(host.BaudRate(), 9600);
  Exit();
  StartAtPage(PageId::Compass);
  EXPECT_EQ(host.BaudRate(), 57600);
}

TEST_F(SetupByKeys, NmeaLeavesOnThePortThatTheScreenNamesOrNotAtAll) {
  PseudoTerminal corrections = PlugInDataPort("COM2:");
  StartWithReceiver(PageId::Compass);
  OpenSetup({"NMEA output", "NMEA output"});
  Screen().ExpectTexts({"Cannot open COM port registry.ini names no device for COM1:"});
  Screen().Press(Key::Enter);
  EXPECT_FALSE(ReadSettings(setting::NmeaOutputOn));

  PseudoTerminal listener = PlugIn("COM1:");
  Screen().Choose("NMEA output");
  Leave();
  RunFor(2s);
  EXPECT_THAT(ReadUntil(listener, "$GPGGA"), HasSubstr("$GPGGA"));
  std::array<std::uint8_t, 16> buffer;
  EXPECT_EQ(corrections.Read(buffer, 50ms), 0u);
}

TEST_F(SetupByKeys, TheFormatAndTheLanguageReachThePositionPageAndOutliveARestart) {
  StartWithReceiver(PageId::Position);
  Change({"Coord System", "Primary", "Format", "UTM"});
  Change({"Language", "Deutsch"});
  const auto expectChanged = [&] {
    if (Screen().Shows("Tipps")) Screen().Press(Key::Escape);
    // GeoConvert -u: 32n 372762 4843654
    EXPECT_THAT(AllTexts(), testing::AllOf(HasSubstr("3727"), HasSubstr("Kurs")));
  };
  expectChanged();
  StartAtPage(PageId::Position).Refresh();
  expectChanged();
}

TEST_F(SetupByKeys, EachStepOfMapDetailShowsLessThanTheOneBefore) {
  StartInTheDemoTown();
  Screen().Press(Key::ZoomOut, 2);
  const auto shownLayers = [] {
    return std::ranges::count(MapWorld::Instance().Set().layers, true, &LayerRecord::visible);
  };
  std::vector<std::ptrdiff_t> layers;
  std::vector<std::vector<Colour>> pictures;
  for (const std::string_view step : {"Highest", "High", "Medium", "Low", "Lowest"}) {
    Change({"Map Setup", "Map Detail", step});
    layers.push_back(shownLayers());
    pictures.push_back(Picture());
  }
  EXPECT_TRUE(std::ranges::is_sorted(layers, std::greater())) << testing::PrintToString(layers);
  EXPECT_GT(layers.front(), layers.back());
  EXPECT_TRUE(pictures.front() != pictures.back());
  StartAtPage(PageId::Map).Refresh();
  EXPECT_EQ(shownLayers(), layers.back());
}

TEST_F(SetupByKeys, NorthUnitsAndTimeReachThePagesAndOutliveARestart) {
  const auto showOnThePositionPage = [this] {
    // At Cape Town the compass points some 26 degrees west of north.
    DeliverFix(Degrees(-33.9, 18.4), 10, kHalfPi);
    Screen().Refresh();
    return AllTexts();
  };
  WithStoredData([] {
    WriteSettings(setting::PositionPageFields[0], NavFieldKind::Heading);
    WriteSettings(setting::ShowMapTips, false);
  });
  StartAtPage(PageId::Position);
  EXPECT_THAT(showOnThePositionPage(), testing::AllOf(HasSubstr("090"), HasSubstr("328"), HasSubstr("AM")));

  Change({"North Reference", "Magnetic"});
  Change({"Nav Units", "Elevation", "Meters"});
  Change({"Time Format", "UTC"});
  const auto changed = testing::AllOf(testing::ContainsRegex("11[5-7]°M"), HasSubstr("100.0"), HasSubstr("11:59:4"),
                                      testing::Not(HasSubstr("AM")));
  EXPECT_THAT(showOnThePositionPage(), changed);
  StartAtPage(PageId::Position);
  EXPECT_THAT(showOnThePositionPage(), changed);
}

TEST_F(SetupByKeys, LocalTimesFollowAChangeToDaylightSaving) {
  WithStoredData([] {
    WriteSettings(setting::TimeFormat, TimeFormat::Local24Hours);
    WriteSettings(setting::PositionPageFields[0], NavFieldKind::Time);
    WriteSettings(setting::ShowMapTips, false);
  });
  Time().SetLocalOffset(1h);
  StartAtPage(PageId::Position);
  Screen().ExpectTexts({"12:59:4", "12:59"});
  Time().SetLocalOffset(2h);
  Screen().Refresh(2);
  Screen().ExpectTexts({"13:59:4"});
  EXPECT_FALSE(Screen().Shows("12:59"));
}

TEST_F(SetupByKeys, TheBeeperSoundsAnAlarmOnlyWhenItIsOn) {
  const auto beepsForAnAlarm = [this] {
    const int before = BeepCount();
    RaiseNoSdCardAlarm();
    Screen().Refresh();
    Screen().ExpectTexts({"No SD card"});
    AcknowledgeAlarms();
    return BeepCount() > before;
  };
  StartAtPage(PageId::Compass);
  Change({"Beeper", "Off"});
  EXPECT_FALSE(beepsForAnAlarm());
  StartAtPage(PageId::Compass);
  EXPECT_FALSE(beepsForAnAlarm());
  Change({"Beeper", "Alarms Only"});
  EXPECT_TRUE(beepsForAnAlarm());
}

TEST_F(SetupByKeys, EachMapChoiceChangesTheMapAtOnceAndOutlivesARestart) {
  // On the way east through the town, off the line to a waypoint, and with another waypoint near by.
  const LatLon town = Degrees(49.2, 9.9);
  const auto takeTheWay = [&] {
    Screen().Do([&] {
      ClearTrackLog();
      DeliverFix(Offset(town, -100, -300), 10, kHalfPi);
      EXPECT_TRUE(GoToWaypoint(FindWaypointByName("GOAL").value()));
    });
    for (int east = -250; east <= 0; east += 50) {
      DeliverFix(Offset(town, 0, east), 10, kHalfPi);
      Screen().Refresh();
    }
    Screen().Refresh(4);
  };
  // Names are placed anew at each drawing, which must not pass for the effect of a choice.
  const auto drawAfresh = [this] { Change({"Map Setup", "Map Detail", "Medium"}); };
  WithStoredData([&] {
    WriteSettings(setting::TrackMode, TrackMode::EveryHundredth);
    WriteSettings(setting::MapDataFieldsShown, false);
    EXPECT_TRUE(AddWaypoint({.name = "GOAL", .position = Offset(town, 900, 600)}));
    EXPECT_TRUE(AddWaypoint({.name = "WELL", .position = Offset(town, -120, 100)}));
  });
  StartInTheDemoTown();
  Screen().Press(Key::ZoomOut);
  takeTheWay();
  drawAfresh();

  const std::pair<std::string_view, std::string_view> choices[] = {
      {"Layer", "Pos-Dest Line"},   {"Orientation", "Track Up"}, {"Orientation", "Course Up"},
      {"Orientation", "North Up"},  {"Layer", "Topo Lines"},     {"Primary Usage", "Marine"},
      {"Layer", "Waypoints"},       {"Layer", "Track Lines"},    {"Layer", "Hospitals"},
      {"Layer", "Depart-Dest Line"}};
  for (const auto& [row, choice] : choices) {
    SCOPED_TRACE(choice);
    const std::vector<Colour> before = Picture();
    Change({"Map Setup", row, choice});
    Screen().ExpectTidy("setup-map-" + std::string(choice));
    EXPECT_TRUE(Picture() != before);
  }

  const std::vector<Colour> chosen = Picture();
  StartAtPage(PageId::Map);
  takeTheWay();
  drawAfresh();
  EXPECT_TRUE(Picture() == chosen);
}

TEST_F(SetupByKeys, TheUnitStartsWithoutTheCardThatHasItsMapsAndNamesThem) {
  InstallBuiltMap(ContainerSlot::Detail);
  InsertCard();
  std::filesystem::copy_file(PathOf(kDefaultBaseMapName), PathOf("WORLD.VXB", Volume::Card));
  std::filesystem::copy_file(PathOf("detail00.imi"), PathOf("TOWN.IMI", Volume::Card));
  for (const auto& [kind, map] : {std::pair{"Basemap", "WORLD.VXB (SD)"}, {"Detail Map", "TOWN.IMI (SD)"}}) {
    StartAtPage(PageId::Map);
    OpenSetup({"Select Map", kind, map});
    EXPECT_EQ(Exit(), Application::Outcome::Restart);
  }
  RemoveCard();
  StartAtPage(PageId::Map).Refresh();
  EXPECT_THAT(CloseMessages(), testing::AllOf(HasSubstr("WORLD.VXB"), HasSubstr("TOWN.IMI")));
  EXPECT_TRUE(Screen().Front<NavigationPage>());
  EXPECT_EQ(ReadSettings(setting::BaseMapName), kDefaultBaseMapName);
}

TEST_F(SetupByKeys, ALookAtTheMapsChangesNothingWhileTheirCardIsOut) {
  InstallBuiltMap(ContainerSlot::Detail);
  InsertCard();
  std::filesystem::copy_file(PathOf(kDefaultBaseMapName), PathOf("WORLD.VXB", Volume::Card));
  std::filesystem::copy_file(PathOf("detail00.imi"), PathOf("TOWN.IMI", Volume::Card));
  TestGeoTiff{.mark = {200, 130}, .markAt = {9.9, 49.2}}.Write(PathOf("photo.tif", Volume::Card));
  const std::tuple<std::string_view, std::string_view, Setting<std::string>, Setting<int>> maps[] = {
      {"Basemap", "WORLD.VXB", setting::BaseMapName, setting::BaseMapVolume},
      {"Detail Map", "TOWN.IMI", setting::DetailMapName, setting::DetailMapVolume},
      {"Raster Map", "photo.tif", setting::RasterMapName, setting::RasterMapVolume}};
  WithStoredData([&] {
    for (const auto& [kind, map, name, volume] : maps) {
      WriteSettings(name, std::string(map));
      WriteSettings(volume, static_cast<int>(Volume::Card));
    }
  });
  const std::filesystem::path slot = PathOf("WORLD.VXB", Volume::Card).parent_path();
  std::optional<MountedMedium> mounted(slot);
  StartAtPage(PageId::Map);
  const auto look = [this](std::string_view kind, std::string_view map) {
    OpenSetup({"Select Map", kind});
    Screen().ExpectTidy("maps-without-card-" + std::string(kind));
    EXPECT_TRUE(Screen().Shows(std::string(map) + " (SD)")) << AllTexts();
    Screen().Press(Key::Enter);
    ASSERT_TRUE(IsRunning());
    CloseMessages();
    Leave();
  };
  RemoveCard();
  mounted.reset();
  for (const bool isSlotLeft : {false, true}) {
    if (isSlotLeft) create_directory(slot);
    for (const auto& [kind, map, name, volume] : maps) look(kind, map);
    for (const auto& [kind, map, name, volume] : maps) EXPECT_EQ(ReadSettings(name), map);
  }

  StartAtPage(PageId::Map).Refresh();
  CloseMessages();
  look("Raster Map", "photo.tif");
  remove(slot);
  InsertCard();
  mounted.emplace(slot);
  StartAtPage(PageId::Map).Refresh();
  Change({"Select Map", "Raster Map"});
  EXPECT_EQ(ReadSettings(setting::RasterMapName), "photo.tif");
}

TEST_F(SetupByKeys, TheMapInUseStaysWhenItIsChosenThoughTheNextStartWasToHaveAnother) {
  InstallBuiltMap(ContainerSlot::Detail);
  std::filesystem::copy_file(PathOf("detail00.imi"), PathOf("TOWN.IMI"));
  std::filesystem::copy_file(PathOf(kDefaultBaseMapName), PathOf("WORLD.VXB"));
  WithStoredData([] { WriteSettings(setting::BaseMapName, "WORLD.VXB"); });
  StartAtPage(PageId::Map);
  ChangeWithConsent({"Clear Memory", "Reset default"});
  ASSERT_EQ(ReadSettings(setting::BaseMapName), kDefaultBaseMapName);
  ASSERT_TRUE(SelectMapFile("20TOWN.IMI")) << "as a host does";

  Change({"Select Map", "Basemap", "WORLD.VXB"});
  Change({"Select Map", "Detail Map", "detail00.imi"});
  StartAtPage(PageId::Map);
  OpenSetup({"Select Map"});
  Screen().ExpectTexts({"WORLD.VXB", "detail00.imi"});
}

TEST_F(SetupByKeys, ALookAtTheMapsOfAUnitWithoutADetailMapTurnsNoneOff) {
  StartAtPage(PageId::Map);
  OpenSetup({"Select Map", "Detail Map"});
  Screen().Press(Key::Enter);
  InstallBuiltMap(ContainerSlot::Detail);
  StartAtPage(PageId::Map);
  OpenSetup({"Select Map"});
  Screen().ExpectTexts({"detail00.imi"});
}

TEST_F(SetupByKeys, TheSimulatorMovesTheUnitAsTypedUntilTheReceiverTakesOverAgain) {
  StartWithReceiver(PageId::Compass);
  OpenSetup({"Simulate"});
  for (const auto& [row, typed] : {std::pair{"Speed", "0360"}, {"Heading", "090"}}) {
    Screen().Choose(row);
    Screen().Type(typed);
    Screen().Press(Key::Enter);
  }
  for (const char* row : {"Simulate", "User"}) Screen().Choose(row);
  Screen().Press({Key::Left, Key::Enter});
  Leave();
  const LatLon start = GetCurrentFix()->position;
  RunFor(10s);
  EXPECT_THAT(AllTexts(), testing::AllOf(HasSubstr("36.0"), HasSubstr("090")));
  EXPECT_LT(ComputeDistanceBearing(GetCurrentFix()->position, Offset(start, 0, 161)).length, 20)
      << "36 mph for ten seconds";

  Change({"Simulate", "Simulate", "Off"});
  RunFor(3s);
  EXPECT_LT(FixError(), 10);
}

TEST_F(SetupByKeys, ATypedTimeAndDateHoldOnlyUntilTheReceiverTellsThem) {
  StartWithReceiver(PageId::Position);
  OpenSetup({"Initialize", "Enter Coordinates"});
  for (const auto& [row, typed] : {std::pair{"Time", "08:30AM"}, {"Date", "28DEC26"}}) {
    Screen().Choose(row);
    Screen().Type(typed);
    Screen().Press(Key::Enter);
  }
  Screen().Choose("OK");
  Leave();
  RunFor(3s);
  EXPECT_FALSE(Screen().Shows("08:30")) << AllTexts();
  EXPECT_NEAR(GetSystemTimeAsGps() - GpsToUtc(GetGpsTime()), 0, 1) << "Survey files are named after its day";
}

TEST_F(SetupByKeys, AMapThatCouldNotBeOpenedAtTheStartCanBeChosenAgain) {
  InsertCard();
  TestGeoTiff{.mark = {200, 130}, .markAt = {9.9, 49.2}}.Write(PathOf("photo.tif", Volume::Card));
  StartInTheDemoTown();
  Change({"Select Map", "Raster Map", "photo.tif (SD)"});
  EXPECT_GT(PixelsOf(kRasterPaper), 0);
  Exit();
  RemoveCard();
  std::filesystem::resize_file(PathOf("detail00.imi"), 1000);
  StartAtPage(PageId::Map);
  InsertCard();
  Change({"Select Map", "Raster Map", "photo.tif (SD)"});
  EXPECT_GT(PixelsOf(kRasterPaper), 0);
  OpenSetup({"Select Map", "Detail Map", "detail00.imi"});
  EXPECT_TRUE(Screen().Shows("Invalid")) << AllTexts();
}

TEST_F(SetupByKeys, AMapThatSetupAcceptsButThatDoesNotLoadIsNamedOnTheFirstPageAndNotShownAsInUse) {
  Members broken = SmallestBaseMap();
  std::ranges::find(broken, "borders.lay", &mkmap::Member::name)->content.front() = 0;
  WriteContainer("my.vxb", broken);
  WriteContainer("my.imi", {TextMember("add_maps.cfg", "1 my.ini"), {"bmp4bit.ics", Bytes(36)}});
  TestGeoTiff{.mark = {200, 130}, .markAt = {9.9, 49.2}}.Write(PathOf("my.tif"));
  StartInTheDemoTown();
  Change({"Select Map", "Raster Map", "my.tif"});
  WriteText(PathOf("my.tif"), "no picture");
  for (const auto& [kind, chosen, inUse] : {std::tuple{"Basemap", "my.vxb", "basemap.vxb"},
                                            {"Detail Map", "my.imi", "Off"},
                                            {"Detail Map", "detail00.imi", "detail00.imi"}}) {
    SCOPED_TRACE(chosen);
    OpenSetup({"Select Map", kind, chosen});
    ASSERT_EQ(Exit(), Application::Outcome::Restart);
    Start().Refresh();
    const std::string named = CloseMessages();
    EXPECT_THAT(named, HasSubstr("my.tif"));
    EXPECT_EQ(named.find(chosen) != named.npos, std::string_view(chosen) != inUse);
    OpenSetup({"Select Map"});
    Screen().ExpectTidy("map-in-use-" + std::string(chosen));
    Screen().ExpectTexts({inUse});
    EXPECT_EQ(Screen().Shows(chosen), std::string_view(chosen) == inUse);
    EXPECT_FALSE(Screen().Shows("my.tif"));
    Leave();
  }
  Change({"Select Map", "Raster Map", "Raster Map Off"});
  StartAtPage(PageId::Map).Refresh(2);
  EXPECT_FALSE(Screen().Front<MessageDialog>()) << AllTexts();
}

TEST_F(SetupByKeys, AResetTakesTheRasterOffTheMapAndKeepsTheTimeZone) {
  TestGeoTiff{.mark = {200, 130}, .markAt = {9.9, 49.2}}.Write(PathOf("photo.tif"));
  Time().SetLocalOffset(1h);
  StartInTheDemoTown();
  Change({"Select Map", "Raster Map", "photo.tif"});
  EXPECT_GT(PixelsOf(kRasterPaper), 0);

  ChangeWithConsent({"Clear Memory", "Reset default"});
  EXPECT_EQ(PixelsOf(kRasterPaper), 0);
  EXPECT_EQ(ReadSettings(setting::LocalUtcOffset), 3600);
}

}  // namespace
}  // namespace plotvista::test
