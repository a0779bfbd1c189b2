#include <gmock/gmock.h>

#include "core/coords/coordinate_system.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/values/date_time.h"
#include "mapview/gfx/map_colours.h"
#include "mapview/screens/elevation_profile_screen.h"
#include "tests/mapview/cone_map.h"

namespace plotvista::test {
namespace {

class ElevationProfileTest : public MapScreenTest {
 protected:
  ElevationProfileTest() { OpenMap(4, Offset(kCrossroads, 0, -1000), ConeMap()); }

  void ShowPath(std::vector<LatLon> path) {
    screen.Do([&] { ShowPathProfile(path); });
  }
  const ElevationProfile& Profile() { return screen.Front<ElevationProfileScreen>()->Profile(); }
  /// The height that the graph shows in a column, read against its grid.
  double DrawnHeight(int column, Colour fill = SlotColour(5)) {
    int row = 8;
    while (row < 188 && screen.Picture().At({column, row}) != fill) ++row;
    return std::lerp(Profile().GridBottom(), Profile().GridTop(), (188 - row) / 181.0F);
  }
};

TEST_F(ElevationProfileTest, ARouteShowsTheHillBetweenItsWaypointsAndNamesTheVisibleLegs) {
  AddTestRoute(3,
               {AddTestWaypoint("A", Offset(kCrossroads, 0, -2500)), AddTestWaypoint("B", Offset(kCrossroads, 0, 500)),
                AddTestWaypoint("C", Offset(kCrossroads, 0, 2500))});
  screen.Do([] { ShowRouteProfile(3); });
  screen.ExpectTexts({"Route 4", "5.00km", "13.000m", "Elevation"});
  screen.ExpectTidy("profile-route");
  EXPECT_NEAR(Profile().Maximum(), 600, 5);
  EXPECT_NEAR(DrawnHeight(6 + 46), 225, 8);
  EXPECT_NEAR(DrawnHeight(6 + 161), 350, 8);
  EXPECT_NEAR(Profile().DistanceOf(Offset(kCrossroads, 10, -1000)).value(), 1500, 1);
  EXPECT_FALSE(Profile().DistanceOf(Offset(kCrossroads, 200, -1000)));

  screen.Press(Key::ZoomIn, 3);  // The third would show less than a kilometre.
  screen.ExpectTexts({"Route 4 Legs 1-2", "1.25km"});
  screen.Press(Key::Left, 10);
  screen.ExpectTexts({"Route 4 Leg 1"});
  EXPECT_NEAR(Profile().CentreElevation(), 600 - 1250 * 50 / 230 / 4, 2);
  screen.ExpectTidy("profile-route-zoomed");
  screen.Press(Key::Right, 100);
  EXPECT_NEAR(Profile().Start(), 3750, 1);
  screen.Press(Key::ZoomOut, 3);
  EXPECT_EQ(Profile().Start(), 0);
  screen.ExpectTexts({"Route 4", "5.00km"});
  screen.Press(Key::Escape);
  EXPECT_FALSE(TheDesktop().FrontWindow());
}

TEST_F(ElevationProfileTest, BeyondTheTerrainARouteHasTheHeightsOfItsWaypointsInTheDisplayDatum) {
  WriteSettings(setting::PrimaryDatum, 24);  // EUR50, whose ellipsoid lies some 45 m deeper here
  const int slot = AddTestWaypoint("A", kCrossroads);
  AddTestRoute(3, {slot, AddTestWaypoint("B", Offset(kCrossroads, 0, 500))});
  const float stored = GetWaypoint(slot)->altitude;
  const float shown = RouteProfileLine(3).points[0].elevation;
  EXPECT_GT(std::abs(shown - stored), 20);
  EXPECT_EQ(shown, ToDisplayDatum({kCrossroads, stored}).height);
}

TEST_F(ElevationProfileTest, ARoadUnderTheCursorCanBeProfiled) {
  view->EnterCursorView(Offset(kCrossroads, 400, 0));
  screen.Do([this] { ShowRoadProfile(view->Info().profileObject.value()); });
  screen.ExpectTexts({"Mill Lane", "1.45km"});
  EXPECT_NEAR(Profile().Minimum(), 419, 1);
  screen.ExpectTidy("profile-road");
}

TEST_F(ElevationProfileTest, APathHasARoundGridAndIsGreyWhereHeightsAreGuessed) {
  const std::vector path = {Offset(kCrossroads, 2600, 0), Offset(kCrossroads, 2400, 0), Offset(kCrossroads, 2012, 0)};
  ShowPath(path);
  screen.ExpectTexts({"Path Check", "0.000m", "100.000m", "13.000m", "97.000m"});
  screen.ExpectTidy("profile-path");
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Feet);
  ShowPath(path);
  screen.ExpectTexts({"400.000f"});

  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
  ShowPath({Offset(kCrossroads, 0, -9000), kCrossroads, Offset(kCrossroads, 0, 9000)});
  EXPECT_NEAR(DrawnHeight(22, SlotColour(1)), 100 - 48, 2);  // The unit's own height above the sea.
  EXPECT_FALSE(Profile().IsComplete());
  screen.ExpectTidy("profile-path-off-the-terrain");
}

TEST_F(ElevationProfileTest, TheTrackShowsItsRecordedHeightsAndTimes) {
  screen.Do([] {
    WriteSettings(setting::TrackMode, TrackMode::Off);
    ClearTrackLog();
    ShowTrackProfile();
  });
  EXPECT_FALSE(TheDesktop().FrontWindow());

  AppendTrackPoint(MakeFix(kCrossroads, 50));
  AppendTrackPoint(MakeFix(kCrossroads, 50));
  screen.Do(ShowTrackProfile);
  EXPECT_NEAR(DrawnHeight(200), 50, 1);  // Standing still.

  // Much of the coast lies below the ellipsoid.
  ClearTrackLog();
  for (const float height : {-31, -27, -45}) AppendTrackPoint(MakeFix(Offset(kCrossroads, 100 * height, 0), height));
  screen.Do(ShowTrackProfile);
  screen.ExpectTexts({"-45.000m", "-27.000m", "-60.000m", "-20.000m"});
  EXPECT_NEAR(DrawnHeight(6), -31, 1);

  ClearTrackLog();
  FixRecord fix, middle, lowest;
  for (int i = 0; i <= 160; ++i) {
    fix = MakeFix(Offset(kCrossroads, 20 * i, 0), static_cast<float>(200 + 50 * std::sin(i / 15.0)));
    fix.time.seconds += 10 * (i - 160);
    AppendTrackPoint(fix);
    if (i == 81) middle = fix;
    if (i == 71) lowest = fix;
  }
  screen.Do([&] {
    DeliverFix(fix, MakeVelocity(2, 0));
    WriteSettings(setting::TrackMode, TrackMode::AutoFine);
    ShowTrackProfile();
  });
  EXPECT_EQ(Profile().Line().points.size(), 57);  // Every third, the lowest, the highest, and the fix.
  EXPECT_EQ(Profile().Minimum(), ToDisplayDatum({lowest.position, lowest.height}).height);
  EXPECT_NEAR(Profile().Length(), 3200, 2);
  EXPECT_NEAR(Profile().CentreElevation(), middle.height, 0.01);
  const double heightOfUnit = (fix.height - Profile().GridBottom()) / (Profile().GridTop() - Profile().GridBottom());
  EXPECT_TRUE(ShowsSymbol(PositionMarker(0), {227, 188 - static_cast<int>(std::lround(181 * heightOfUnit))}));
  screen.ExpectTexts({FormatProfileDateTime(middle.time)});
  screen.ExpectTidy("profile-track");

  ClearTrackLog();
  FixRecord start = MakeFix(kCrossroads);
  start.time.seconds -= 600;
  AppendTrackPoint(start);
  screen.Do(ShowTrackProfile);
  screen.ExpectTexts({FormatProfileDateTime(fix.time)});  // Straight on to the unit.
}

}  // namespace
}  // namespace plotvista::test
