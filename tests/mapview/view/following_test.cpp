#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "mapview/art/icon_pictures.h"
#include "mapview/gfx/draw_styles.h"
#include "mapview/overlays/track_overlay.h"
#include "mapview/screens/map_page.h"
#include "mapview/view/scale_bar.h"
#include "platform/time/gps_time_base.h"
#include "shell/screens/message_boxes.h"
#include "tests/support/map_view/test_map_view.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

/// Degrees clockwise from straight up.
double DirectionOnScreen(Point from, Point to) { return ToDegrees(std::atan2(to.x - from.x, from.y - to.y)); }

Point Middle(Point a, Point b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2}; }

class Following : public MapScreenTest {
 protected:
  void Open(MapOrientation orientation, int zoomLevel = 4, LatLon start = kCrossroads) {
    OpenMap(zoomLevel, unit_ = start);
    WriteSettings(setting::MapOrientation, orientation);
    WriteSettings(setting::ShowTrackLines, true);
    screen.Open<MapPage>();
  }

  /// One fix and one refresh for every 20 m.
  void Drive(double courseDegrees, int fixes) {
    const auto course = static_cast<float>(WrapToTwoPi(ToRadians(courseDegrees)));
    for (int i = 0; i < fixes; ++i) {
      DeliverFix(unit_ = ProjectPosition(unit_, 20, course), 20, course);
      AppendTrackPoint(MakeFix(unit_));
      screen.Refresh();
    }
  }

  /// Where a point 200 m away on that bearing lies on the screen.
  double ScreenDirectionOf(double bearingDegrees) const {
    return DirectionOnScreen(PixelOf(unit_), PixelOf(ProjectPosition(unit_, 200, ToRadians(bearingDegrees))));
  }

  LatLon unit_;
};
using FollowingThreads = Following;

TEST_F(Following, TrackUpTurnsWithBothCircuitsInBothLayouts) {
  Open(MapOrientation::TrackUp);
  for (const auto& [dataFields, marker, turn] :
       {std::tuple{true, Point{120, 132}, 70}, {false, Point{120, 147}, -70}}) {
    WriteSettings(setting::MapDataFieldsShown, dataFields);
    for (int side = 1; side <= 5; ++side) {
      SCOPED_TRACE(turn * side);
      Drive(turn * side, 8);
      EXPECT_NEAR(ScreenDirectionOf(turn * side), 0, 2);
      EXPECT_EQ(PixelOf(unit_), marker);
      EXPECT_TRUE(ShowsSymbol(PositionMarker(0), marker));
      EXPECT_TRUE(ShowsSymbol(NorthArrow((720 - turn * side) % 360), {232, 8}));
      EXPECT_TRUE(ShowsColourNear(kTrackColour, marker + Point{0, 40}));
    }
  }
  EXPECT_EQ(view->GetZoomLevel(), 4);

  WriteSettings(setting::MapOrientation, MapOrientation::NorthUp);
  Drive(90, 1);
  EXPECT_FALSE(view->World().View().IsMapRotated());
  EXPECT_TRUE(ShowsSymbol(PositionMarker(4), {120, 147}));
  EXPECT_FALSE(ShowsSymbol(NorthArrow(0), {232, 8}));
}

TEST_F(Following, CourseUpPointsTheLegUpWhateverTheUnitDoes) {
  const int start = AddTestWaypoint("START", kCrossroads);
  const int corner = AddTestWaypoint("CORNER", Offset(kCrossroads, 0, 200));
  AddTestRoute(3, {start, corner, AddTestWaypoint("END", Offset(kCrossroads, -300, 500))});
  Open(MapOrientation::CourseUp);
  StartRouteNavigation(3);
  Drive(45, 2);
  EXPECT_NEAR(ScreenDirectionOf(90), 0, 1);
  EXPECT_TRUE(ShowsSymbol(PositionMarker(14), {120, 132}));

  Drive(90, 12);
  EXPECT_NEAR(ScreenDirectionOf(135), 0, 1);

  GoToWaypoint(AddTestWaypoint("WEST", Offset(unit_, 0, -5000)));
  screen.Refresh();
  EXPECT_NEAR(ScreenDirectionOf(270), 0, 1);
}

TEST_F(Following, EverythingAtOnePositionLandsOnOneSpotInEveryOrientation) {
  constexpr int kSymbol = 5;
  Open(MapOrientation::NorthUp, 4, Offset(kMuseum, -170, -160));
  Drive(30, 1);
  const int slot = *AddWaypoint({.name = "SPOT", .symbol = kSymbol, .position = kMuseum, .kind = WaypointKind::Marked});
  GoToWaypoint(slot);
  const RouteLeg leg = ComputeDistanceBearing(unit_, kMuseum);

  for (const auto& [orientation, up] : {std::pair{MapOrientation::NorthUp, 0.0},
                                        {MapOrientation::TrackUp, ToRadians(30)},
                                        {MapOrientation::CourseUp, leg.initialCourse}}) {
    WriteSettings(setting::MapOrientation, orientation);
    screen.Refresh();
    const double pixels = leg.length / ScaleBarLength(view->World()) * kScaleBarWidth;
    const Point expected =
        Point{120, 132} +
        RoundToPixel(MapPoint{std::sin(leg.initialCourse - up), -std::cos(leg.initialCourse - up)} * pixels);
    const Point spot = PixelOf(kMuseum);
    EXPECT_TRUE(Rect::At(expected, 1, 1).Inset(-2).Contains(spot));
    EXPECT_TRUE(ShowsSymbol(GetWaypointIconImage(kSymbol), spot));
    EXPECT_TRUE(ShowsColourNear(LinePen(line_style::ActiveLeg, colour::Black)->inner, Middle({120, 132}, spot)));
    screen.Tap(spot);
    EXPECT_EQ(view->Info().names.at(0), "Old Granary Hall");
    screen.Press(Key::Escape);
  }
}

TEST_F(Following, SettingsSwitchTheLinesAndWaypoints) {
  Open(MapOrientation::NorthUp, 4, Offset(kCrossroads, 2000, 2000));
  const LatLon start = unit_;
  const LatLon target = Offset(start, 200, 0);
  GoToWaypoint(AddTestWaypoint("TARGET", target));
  Drive(90, 10);
  const std::pair<Setting<bool>, Point> parts[] = {
      {setting::ShowDepartDestLine, Middle(PixelOf(start), PixelOf(target))},
      {setting::ShowPosDestLine, Middle(PixelOf(unit_), PixelOf(target))},
      {setting::ShowTrackLines, Middle(PixelOf(unit_), PixelOf(start))},
      {setting::ShowWaypoints, PixelOf(target)},
  };
  for (const auto& [shown, shownAt] : parts) {
    for (const auto& [field, at] : parts) WriteSettings(field, at == shownAt);
    screen.Refresh();
    for (const auto& [field, at] : std::span(parts).first(3)) {
      const bool drawn = ShowsColourNear(kTrackColour, at) || ShowsColourNear(colour::Black, at) ||
                         ShowsColourNear(LinePen(line_style::ActiveLeg, colour::Black)->inner, at);
      EXPECT_EQ(drawn, at == shownAt) << field.offset;
    }
    EXPECT_EQ(ShowsSymbol(GetWaypointIconImage(0), PixelOf(target)), shownAt == PixelOf(target));
  }
}

TEST_F(Following, LinesThatMoveWithTheUnitAreDashesThatInvertTheMap) {
  const auto blackBetween = [this](Point top, Point bottom) {
    int black = 0;
    for (Point pixel = top; pixel.y < bottom.y; ++pixel.y) black += ShowsColourNear(colour::Black, pixel, 0);
    return static_cast<double>(black) / (bottom.y - top.y);
  };
  Open(MapOrientation::NorthUp, 4, Offset(kCrossroads, 2000, 2000));
  WriteSettings(setting::ShowDepartDestLine, false);
  WriteSettings(setting::ShowPosDestLine, true);
  WriteSettings(setting::TrackMode, TrackMode::AutoFine);
  GoToWaypoint(AddTestWaypoint("TARGET", Offset(unit_, 1000, 0)));
  screen.Do([this] {
    ClearTrackLog();
    AppendTrackPoint(MakeFix(Offset(unit_, -1000, 0)));
  });
  screen.Refresh();
  EXPECT_NEAR(blackBetween({120, 20}, {120, 116}), 0.75, 0.01) << "to the target";
  EXPECT_NEAR(blackBetween({120, 148}, {120, 244}), 0.75, 0.01) << "from the end of the track";
}

TEST_F(Following, GoesOnBehindAMessage) {
  Open(MapOrientation::NorthUp);
  screen.Do([] { ShowMessage("Careful", TextId::Warning); });
  Drive(90, 5);
  EXPECT_EQ(PixelOf(unit_), (Point{120, 132}));
  EXPECT_EQ(screen.FocusedText(), "OK");
}

TEST_F(Following, TrackCrossesTheEndOfTheWeekAndTheDateLineButNotALongPause) {
  SetGpsTimeBase({2450, 604797});
  Open(MapOrientation::NorthUp, 4, Offset(Degrees(-17, 180), 0, -90));
  Drive(90, 8);
  ASSERT_EQ(GetGpsTime().week, 2451);
  ASSERT_LT(unit_.longitude, 0);
  for (int x = 62; x < 108; ++x) EXPECT_TRUE(ShowsColourNear(kTrackColour, {x, 132}, 1)) << x;
  EXPECT_FALSE(ShowsColourNear(kTrackColour, {200, 132}));

  SetGpsTimeBase(GetGpsTime() + 5 * 86400.0);
  unit_ = Offset(unit_, 100, 0);
  Drive(0, 4);
  EXPECT_TRUE(ShowsColourNear(kTrackColour, {120, 150}));
  EXPECT_FALSE(ShowsColourNear(kTrackColour, {120, 185}));
}

TEST_F(Following, AUnitThatHasNotMovedOrAStaleFixHasNoDirectionAndAPolarFixIsNotFollowed) {
  Open(MapOrientation::TrackUp, 6, Offset(Degrees(80, 20), -110, 0));
  DeliverFix(MakeFix(unit_), VelocityRecord());
  screen.Refresh();
  EXPECT_TRUE(ShowsSymbol(PositionMarker(kNoDirectionMarker), {120, 132}));
  Drive(0, 5);
  screen.Advance(32s);
  EXPECT_TRUE(ShowsSymbol(PositionMarker(kNoDirectionMarker), {120, 132}));

  const LatLon lastFollowed = unit_;
  Drive(40, 6);
  EXPECT_EQ(PixelOf(lastFollowed), (Point{120, 132}));
  EXPECT_FALSE(view->World().View().IsMapRotated());
  EXPECT_TRUE(ShowsSymbol(PositionMarker(0), PixelOf(unit_)));
}

TEST_F(FollowingThreads, WaypointsFromAnotherThreadAppear) {
  Open(MapOrientation::NorthUp);
  const LatLon position = Offset(kCrossroads, 150, 150);
  std::thread port([position] {
    for (int i = 0; i < 200; ++i) {
      DeleteWaypoint(AddTestWaypoint("GONE", position));
      RequestMapRedraw(MapRequest::Content);
    }
    AddWaypoint({.name = "STAYS", .symbol = 7, .position = position});
  });
  screen.Refresh(3);
  port.join();
  screen.Settle();
  EXPECT_TRUE(ShowsSymbol(GetWaypointIconImage(7), PixelOf(position)));
}

TEST(RotationFilter, AcceptsEverySecondProposalAndWaitsLongerAfterAJump) {
  RotationFilter filter;
  const std::pair<double, std::optional<double>> passes[] = {
      {2, 0}, {3, 3}, {359, 3}, {1, 1}, {90, std::nullopt}, {91, std::nullopt}, {92, 92}};
  for (const auto& [proposed, accepted] : passes) {
    filter.Propose(proposed, 5);
    EXPECT_EQ(filter.Accepted(), accepted) << proposed;
  }
}

TEST(DirectionSymbol, HasSixteenSectors) {
  for (const auto& [degrees, symbol] :
       {std::pair{10.0, 0}, {12, 1}, {33, 1}, {348, 15}, {355, 0}, {-90, 12}, {NAN, 0}}) {
    EXPECT_EQ(DirectionSymbol(degrees), symbol) << degrees;
  }
}

}  // namespace
}  // namespace plotvista::test
