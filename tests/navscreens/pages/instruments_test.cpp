#include "core/navigate/track_back.h"
#include "core/store/track_log.h"
#include "core/values/headings.h"
#include "navscreens/pages/directions.h"
#include "navscreens/pages/instrument_drawing.h"
#include "navscreens/pages/road_geometry.h"
#include "tests/navscreens/pages/page_fixture.h"

namespace plotvista::test {
namespace {

constexpr Point kRoseCentre{119, 234};
constexpr Rect kRoadGround{3, 242, 236, 316};

/// The middle of the start and of the end of a segment.
void ExpectRuns(const RoadSegment& segment, RoadPoint from, RoadPoint to, double tolerance = 2) {
  const RoadPoint start = (segment.startLeft + segment.startRight) * 0.5;
  const RoadPoint end = (segment.endLeft + segment.endRight) * 0.5;
  EXPECT_NEAR(start.x, from.x, tolerance);
  EXPECT_NEAR(start.y, from.y, tolerance);
  EXPECT_NEAR(end.x, to.x, tolerance);
  EXPECT_NEAR(end.y, to.y, tolerance);
}

std::vector<RoadSegment> Road() { return BuildLegs(GetNavigationData(), GetVelocityRecord()); }

TEST_F(NavigationPages, SunIsFollowedAcrossTheSkyAndOverTheEarth) {
  DirectionReader reader;
  EXPECT_FALSE(reader.Read().sun);
  DeliverFix(home);
  // By hand, from a declination of -23.35 degrees and hour angles of 7.27 and 37.26 degrees.
  EXPECT_NEAR(reader.Read().sun.value_or(0), 187.2, 1);
  SetGpsTimeBase(kNoon + 2 * 3600);
  EXPECT_NEAR(reader.Read().sun.value_or(0), 215.1, 1);
  DeliverFix(Degrees(43.735, 140));
  EXPECT_FALSE(reader.Read().sun);
}

TEST_F(NavigationPages, TapeScrollsWithTheCourse) {
  Open(PageId::Data);
  GoTo(Offset(home, -1000, 1000));
  Move(home, 90);
  ExpectMark(colour::Green, {119, 252}, 20);
  ExpectMark(colour::White, {119 + 108, 211});
  Move(home, 170);
  ExpectMark(colour::Green, {119 + 24, 252}, 20);
  ExpectMark(colour::White, {119 - 84, 211});
  ExpectMark(colour::White, {119 + 41, 211});  // The sun
}

TEST_F(NavigationPages, RoseShowsTheChosenNorthAndTheNeedleTheTrueWay) {
  const LatLon seattle = Degrees(47.6, -122.3);
  const double variation = ToDegrees(GetMagneticVariation(seattle));
  ASSERT_GT(variation, 10);
  WriteSettings(setting::NorthReference, NorthReference::Magnetic);
  Open(PageId::Compass);
  Move(seattle, 0);
  ExpectMark(colour::Green, PointOnDial(kRoseCentre, 40, variation));
  EXPECT_EQ(screen.Picture().At(PointOnDial(kRoseCentre, 25, variation)), colour::Red);

  ASSERT_TRUE(GoToWaypoint(AddTestWaypoint("EAST", Offset(seattle, 0, 900))));
  Move(seattle, 0);
  ExpectMark(colour::White, {119 + 79, 234});
  EXPECT_EQ(screen.Picture().At({119 + 25, 234}), colour::Red);
  Move(seattle, 180);
  ExpectMark(colour::White, {119 - 79, 234});
  EXPECT_EQ(screen.Picture().At({119 + 25, 234}), colour::Yellow);
}

TEST_F(NavigationPages, DialGrowsAtOnceAndShrinksSlowly) {
  const auto drive = [&](float kilometresPerHour, int refreshes) {
    FixStore::Instance().velocity = MakeVelocity(kilometresPerHour / 3.6F, 0);
    screen.Refresh(refreshes);
  };
  const auto hasLabel = [&](const char* label) { return std::ranges::count(screen.Texts(), label) == 1; };
  Open(PageId::Speed);
  EXPECT_TRUE(hasLabel("8"));
  drive(45, 1);
  EXPECT_TRUE(hasLabel("80")) << "a full scale moves on to the next";
  ExpectMark(colour::Red, {119, 200}, 8, 1);
  drive(2000, 1);
  EXPECT_TRUE(hasLabel("1280"));
  screen.ExpectTidy("page-speed-fastest");
  drive(4, 40);
  EXPECT_TRUE(hasLabel("1280"));
  drive(4, 10);
  EXPECT_TRUE(hasLabel("640") && !hasLabel("1280"));
}

TEST_F(NavigationPages, RoadFollowsTheRouteAndItsReversal) {
  const LatLon corner = Offset(home, 1000, 0);
  AddTestRoute(
      0, {AddTestWaypoint("A", home), AddTestWaypoint("B", corner), AddTestWaypoint("C", Offset(corner, 0, 2000))});
  StartRouteNavigation(0);
  Move(Offset(home, 200, 50), 0);
  ASSERT_EQ(Road().size(), 2U);
  ExpectRuns(Road()[0], {-50, 200}, {-50, -800});
  ExpectRuns(Road()[1], {-50, -800}, {1950, -800});

  Move(Offset(corner, 0, 500), 90);
  ExpectRuns(Road()[0], {1000, 500}, {0, 500});
  ExpectRuns(Road()[1], {0, 500}, {0, -1500});

  ReverseRoute(0);
  Move(Offset(corner, 0, 500), 270);
  ExpectRuns(Road()[0], {0, 1500}, {0, -500});
  ExpectRuns(Road()[1], {0, -500}, {-1000, -500});
}

TEST_F(NavigationPages, RoadLooksAlongTheTrackBackWithoutDisturbingIt) {
  WriteSettings(setting::TrackMode, TrackMode::EveryTenth);
  for (int step = 0; step <= 5; ++step) {
    SetGpsTimeBase(kNoon + 20 * step);
    Move(Offset(home, 200 * step, 0), 0);
  }
  ASSERT_TRUE(StartTrackBack());
  Move(Offset(home, 1000, 0), 180);
  const auto target = GetWaypoint(kTrackBackEndSlot);
  const std::vector<RoadSegment> road = Road();
  ASSERT_GE(road.size(), 3U);
  ExpectRuns(road[2], {0, -400}, {0, -600});
  EXPECT_EQ(GetWaypoint(kTrackBackEndSlot), target);
}

TEST_F(NavigationPages, RoadAndFlagAreRightForAFarTarget) {
  const LatLon target = ProjectPosition(home, 500'000, kHalfPi);
  const LatLon halfWay = ProjectPosition(home, 250'000, kHalfPi);
  const double bearing = ToDegrees(ComputeDistanceBearing(halfWay, target).initialCourse);
  GoTo(target);
  Open(PageId::Road);
  screen.Press(Key::ZoomIn, 2);
  screen.ExpectTexts({"0.25"});
  Move(halfWay, bearing);
  ExpectRuns(Road().front(), {0, 250'000}, {0, -250'000});
  EXPECT_NEAR(Extent(colour::Yellow, kRoadGround).Centre().x, 119, 1);
  ExpectMark(colour::Black, {119, 316 - 80});

  Move(halfWay, bearing + 45);
  ExpectMark(colour::Black, {119 - 80, 316 - 80});
  ExpectMark(colour::Black, {236 - 23, 143 + 44}, 6);  // Turn left
  screen.Press(Key::ZoomIn);
  screen.ExpectTexts({"4.0"});
  screen.Press(Key::ZoomOut);
  screen.ExpectTexts({"0.25"});
}

TEST(RoadProjection, CutsOffWhatLiesFarBehind) {
  const auto straight = [](double from, double to) {
    return RoadSegment{{-50, from}, {-50, to}, {50, from}, {50, to}};
  };
  EXPECT_FALSE(ProjectQuad(straight(900, 345), 1));
  const auto quad = ProjectQuad(straight(900, -80), 1);
  ASSERT_TRUE(quad);
  EXPECT_EQ(quad->startLeft, (Point{-50, 344}));
  EXPECT_EQ(quad->endRight, (Point{25, -40}));
}

}  // namespace
}  // namespace plotvista::test
