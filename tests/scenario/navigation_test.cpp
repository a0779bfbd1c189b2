// What the pages and the map show on the way, against where the unit really is.

#include "core/navigate/navigation.h"

#include "core/store/settings.h"
#include "mapview/screens/elevation_profile_screen.h"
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

TEST(NavigationScenario, TheOdometerCountsTheWayThroughATunnel) {
  constexpr double kSpeed = 10;
  const sky::Ecef place = sky::PlaceAt(43.735, 7.42, 60);
  sky::Station rover;
  rover.track = sky::WalkAlong({{place}, {sky::Horizon(place).Offset({6000, 0, 0})}}, kSpeed);
  rover.faults.outages.push_back({.from = 80s, .until = 110s});
  Unit unit;
  unit.WithStoredData(StoreMetricUnits);
  unit.PlugInReceiver(rover);
  unit.StartAtPage(PageId::Speed);
  ASSERT_TRUE(unit.WaitForPosition());
  unit.RunFor(5s);
  const double odometer = GetTripStatistics().odometer;
  unit.RunFor(120s);
  EXPECT_NEAR(GetTripStatistics().odometer - odometer, 120 * kSpeed, 15);
}

/// Handed its positions, so that it is on the way at once.
class OnTheWay : public testing::Test, protected FedUnit {
 protected:
  /// A moment later, at so many metres from the start. Course in degrees.
  void MoveTo(double north, double east, float speed, double course) {
    Screen().Advance(1s);
    DeliverFix(MakeFix(At(north, east), height_), MakeVelocity(speed, static_cast<float>(ToRadians(course))));
    Screen().Refresh(2);
  }

  /// A line of the first route's menu.
  void ChooseForRoute(std::string_view line) {
    OpenFromMenu("Routes");
    Screen().Press(Key::Down);
    OpenFromMenu(line);
    Screen().Press(Key::Escape);
  }

  void Simulate(std::string_view mode) {
    OpenFromMenu("Setup");
    Choose({"Simulate", "Simulate", mode});
    if (mode != "Off") AnswerYes();
    Screen().Press(Key::Escape, 2);
  }

  static void StoreRouteToThePeak() {
    StoreMetricUnits();
    AddTestRoute(0, {AddTestWaypoint("HOME", At(0, 0)), AddTestWaypoint("GATE", At(0, 500)),
                     AddTestWaypoint("PEAK", At(500, 500))});
  }

  float height_ = 100;
};

TEST_F(OnTheWay, TheWayBackAlongARouteSoundsItsArrivalsAgain) {
  WithStoredData([] {
    StoreMetricUnits();
    WriteSettings(setting::ArrivalPreset, 2);
    WriteSettings(setting::ArrivalDistance, 30);
    AddTestRoute(0, {AddTestWaypoint("HOME", At(0, 0)), AddTestWaypoint("GATE", At(0, 500)),
                     AddTestWaypoint("PEAK", At(0, 1000))});
    StartRouteNavigation(0);
  });
  StartAtPage(PageId::Data);
  const auto walk = [this](std::initializer_list<double> places, double course) {
    std::vector<bool> alarms;
    for (const double east : places) {
      MoveTo(0, east, 5, course);
      alarms.push_back(Screen().Shows("WITHIN"));
      AcknowledgeAlarms();
    }
    return alarms;
  };
  EXPECT_EQ(walk({300, 480, 700, 980, 1010}, 90), (std::vector{false, true, false, true, false}));
  ChooseForRoute("Reverse Route");
  EXPECT_EQ(walk({900, 520, 515, 300, 20}, 270), (std::vector{false, true, false, false, true}));
}

TEST_F(OnTheWay, AnOutAndBackRouteLeadsBackAlsoWhenTheUnitTurnsJustShortOfThePeak) {
  WithStoredData([] {
    const int home = AddTestWaypoint("HOME", At(0, 0));
    AddTestRoute(0, {home, AddTestWaypoint("PEAK", At(0, 1000)), home});
    StartRouteNavigation(0);
  });
  StartAtPage(PageId::Data);
  const struct {
    double east, speed, course;
    const char* target;
  } walk[] = {{500, 1.4, 90, "To:PEAK"},  {400, 1.4, 270, "To:PEAK"},  {990, 1.4, 90, "To:PEAK"},
              {990, 1.4, 180, "To:PEAK"}, {997, 0.05, 270, "To:PEAK"}, {990, 1.4, 275, "To:HOME"},
              {500, 1.4, 270, "To:HOME"}};
  for (const auto& [east, speed, course, target] : walk) {
    MoveTo(0, east, static_cast<float>(speed), course);
    Screen().ExpectTexts({target});
  }
}

TEST_F(OnTheWay, ARouteStartsAnewOnceItHasBeenTravelled) {
  const struct {
    double north;  ///< of the turn to the peak, where the unit leaves the route
    bool nextDay;
    const char* target;
  } cases[] = {{495, false, "To:GATE"}, {505, true, "To:GATE"}, {300, false, "To:PEAK"}, {300, true, "To:PEAK"}};
  WithStoredData(StoreRouteToThePeak);
  StartAtPage(PageId::Data);
  for (const auto& [north, nextDay, target] : cases) {
    SCOPED_TRACE(north);
    ChooseForRoute("Activate Route");
    for (const auto& [n, e] : {std::pair{0.0, 100.0}, {10.0, 505.0}, {north, 500.0}}) MoveTo(n, e, 5, 0);
    Screen().ExpectTexts({"To:PEAK"});
    if (nextDay) StartAtPage(PageId::Data);
    ChooseForRoute("Deactivate Route");
    MoveTo(0, 0, 5, 90);
    ChooseForRoute("Activate Route");
    MoveTo(0, 10, 5, 90);
    Screen().ExpectTexts({target});
    ChooseForRoute("Deactivate Route");
  }
}

TEST_F(OnTheWay, ARouteThatWasTriedInTheSimulatorStartsAnew) {
  WithStoredData(StoreRouteToThePeak);
  StartAtPage(PageId::Data);
  MoveTo(0, 0, 1, 90);
  Simulate("Auto");
  ChooseForRoute("Activate Route");
  RunFor(60s);
  Screen().ExpectTexts({"To:PEAK"});
  Simulate("Off");
  ChooseForRoute("Activate Route");
  MoveTo(0, 10, 1, 90);
  Screen().ExpectTexts({"To:GATE"});
}

TEST_F(OnTheWay, ASimulationLeavesNoMilesAndNoTopSpeedBehind) {
  WithStoredData([] {
    StoreMetricUnits();
    WriteSettings(setting::SpeedPageFields[0], NavFieldKind::MaxSpeed);
  });
  StartAtPage(PageId::Speed);
  for (int second = 0; second < 50; ++second) MoveTo(0, 2 * second, 2, 90);
  ASSERT_TRUE(Screen().Shows("7.2km/h"));
  const double odometer = GetTripStatistics().odometer;

  for (const bool reset : {false, true}) {
    SCOPED_TRACE(reset);
    Simulate("Auto");
    RunFor(60s);
    EXPECT_TRUE(Screen().Shows("40.2km/h"));
    if (reset) {
      OpenFromMenu("Reset Trip");
      AnswerYes();
      RunFor(60s);
    }
    Simulate("Off");
    RunFor(20s);
    MoveTo(0, 100, 2, 90);
    EXPECT_TRUE(Screen().Shows("7.2km/h"));
    EXPECT_NEAR(GetTripStatistics().odometer, odometer, 20);
    EXPECT_NEAR(GetTripStatistics().tripOdometer, reset ? 0 : odometer, 20);
  }

  for (const int marked : {1, 2, 3}) {
    SCOPED_TRACE(marked);
    Simulate(marked == 3 ? "User" : "Auto");
    if (marked == 2) GoToWaypoint(*FindWaypointByName("WPT001"));
    RunFor(60s);
    Screen().Press({Key::Mark, Key::Enter});
    Kill();
    StartAtPage(PageId::Speed);
    EXPECT_NEAR(GetTripStatistics().odometer, odometer, 20) << "saved while it ran";
    EXPECT_EQ(CountRoutesInUse(), 0);
    EXPECT_FALSE(GetActiveRoute());
    EXPECT_EQ(CountUserWaypoints(), marked);
    EXPECT_EQ(GetTrackExtent().count, 0);
  }
}

TEST_F(OnTheWay, TheTrackOutlivesTheRouteThatWasFollowed) {
  WithStoredData([] { StartRouteNavigation(kSimulatorRoute); });  // Which a host has deleted since
  StartAtPage();
  for (int second = 0; second < 50; ++second) MoveTo(0, 20 * second, 20, 90);
  const int count = GetTrackExtent().count;
  ASSERT_GT(count, 0);
  StartAtPage();
  EXPECT_GE(GetTrackExtent().count, count);
}

TEST_F(OnTheWay, AStraightWayHasItsProfileInEachTrackMode) {
  for (const TrackMode mode : {TrackMode::AutoCoarse, TrackMode::AutoFine, TrackMode::EveryTwentieth}) {
    SCOPED_TRACE(static_cast<int>(mode));
    Exit();
    WithStoredData([mode] {
      StoreMetricUnits();
      WriteSettings(setting::TrackMode, mode);
      ClearTrackLog();
    });
    StartAtPage(PageId::Speed);
    double east = 0;
    const auto walkTo = [&](double end, double slope) {
      for (; east < end; east += 5) {
        height_ += static_cast<float>(5 * slope);
        MoveTo(0, east, 5, 90);
      }
    };
    const auto expectProfile = [&](double length, double highest) {
      OpenFromMenu("Vert. Profile");
      Choose({"Track History"});
      Screen().ExpectTidy("profile-of-straight-way");
      const auto* screen = Screen().Front<ElevationProfileScreen>();
      ASSERT_TRUE(screen) << testing::PrintToString(Screen().Texts());
      EXPECT_NEAR(screen->Profile().Length(), length, 15);
      EXPECT_NEAR(screen->Profile().Minimum(), 100, 5);
      EXPECT_NEAR(screen->Profile().Maximum(), highest, 5);
      EXPECT_NEAR(screen->Profile().ElevationAt(length / 2), highest, 10);
      Screen().Press(Key::Escape);
    };
    walkTo(200, 0);
    expectProfile(200, 100);
    walkTo(600, 0.15);
    walkTo(1000, -0.15);
    walkTo(1200, 0);
    expectProfile(1200, 160);
    OpenFromMenu("Routes");
    OpenFromMenu("Activate Backtrk");
    EXPECT_EQ(GetTrackBackLegCount(), mode == TrackMode::EveryTwentieth ? GetTrackExtent().count - 1 : 1);
  }
}

}  // namespace
}  // namespace plotvista::test
