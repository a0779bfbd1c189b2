// What the pages and the map show on the way, against where the unit really is.

#include "core/navigate/navigation.h"

#include "core/store/settings.h"
#include "mapview/view/map_view.h"
#include "tests/scenario/fed_unit.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

const LatLon kStart = Degrees(43.735, 7.42);

void StoreMetricUnits() {
  WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  WriteSettings(setting::SpeedUnit, SpeedUnit::KilometresPerHour);
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
  WriteSettings(setting::GpsFixAlarmOn, false);
  WriteSettings(setting::ShowMapTips, false);
}

TEST(NavigationScenario, OnceThePositionIsLostNothingGoesOnLookingLive) {
  for (const bool unplugged : {true, false}) {
    SCOPED_TRACE(unplugged ? "no receiver" : "no satellites");
    const sky::Ecef place = sky::PlaceAt(43.735, 7.42, 60);
    sky::Station rover;
    rover.track = sky::WalkAlong({{place}, {sky::Horizon(place).Offset({6000, 0, 0})}}, 10);
    if (!unplugged) rover.faults.outages.push_back({.from = 80s});
    Unit unit;
    unit.WithStoredData(StoreMetricUnits);
    unit.PlugInReceiver(rover);
    TestScreen& screen = unit.StartAtPage(PageId::Map);
    ASSERT_TRUE(unit.WaitForPosition());
    ASSERT_TRUE(GoToWaypoint(AddTestWaypoint("EAST", Offset(kStart, 0, 5000))));
    unit.RunFor(5s);
    EXPECT_NE(TheMapView().Unit().MarkerSymbol(), kNoDirectionMarker);
    screen.Press(Key::Escape, 2);  // To the speed page
    screen.Refresh();
    screen.ExpectTexts({"Heading", "090", "ETA", "12:08"});

    if (unplugged) unit.Receiver().Unplug();
    ASSERT_TRUE(unit.RunUntil([] { return !HasStatus(Status::PositionAvailable); }));
    screen.Refresh();
    EXPECT_FALSE(screen.Shows("090") || screen.Shows("12:08")) << testing::PrintToString(screen.Texts());
    screen.Press(Key::NextPage, 2);
    screen.Refresh();
    EXPECT_EQ(TheMapView().Unit().MarkerSymbol(), kNoDirectionMarker);
  }
}

}  // namespace
}  // namespace plotvista::test
