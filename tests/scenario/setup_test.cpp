// What the setup pages change, by keys alone, judged on the screen and on the wire.

#include <gmock/gmock.h>

#include <algorithm>

#include "core/geodesy/great_circle.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "forms/form_screen.h"
#include "mapview/world/map_world.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/raster/test_geotiff.h"
#include "tests/support/scenario/scenario.h"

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

  auto PixelsOf(Colour colour) { return std::ranges::count(Screen().Picture().Pixels(), colour); }
  std::string AllTexts() { return testing::PrintToString(Screen().Texts()); }
};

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
    const auto pixels = Screen().Picture().Pixels();
    pictures.emplace_back(pixels.begin(), pixels.end());
  }
  EXPECT_TRUE(std::ranges::is_sorted(layers, std::greater())) << testing::PrintToString(layers);
  EXPECT_GT(layers.front(), layers.back());
  EXPECT_TRUE(pictures.front() != pictures.back());
  StartAtPage(PageId::Map).Refresh();
  EXPECT_EQ(shownLayers(), layers.back());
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

TEST_F(SetupByKeys, AResetTakesTheRasterOffTheMapAndKeepsTheTimeZone) {
  TestGeoTiff{.mark = {200, 130}, .markAt = {9.9, 49.2}}.Write(PathOf("photo.tif"));
  StartInTheDemoTown();
  Change({"Select Map", "Raster Map", "photo.tif"});
  EXPECT_GT(PixelsOf(kRasterPaper), 0);
  WriteSettings(setting::LocalUtcOffset, 3600);

  ChangeWithConsent({"Clear Memory", "Reset default"});
  EXPECT_EQ(PixelsOf(kRasterPaper), 0);
  EXPECT_EQ(ReadSettings(setting::LocalUtcOffset), 3600);
}

}  // namespace
}  // namespace plotvista::test
