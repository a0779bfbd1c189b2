#include "mapview/geometry/view_transform.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/angles.h"
#include "mapview/geometry/grid_projection.h"

namespace plotvista {
namespace {

constexpr MapPoint kTown = {7.42, -43.73};

ViewTransform ViewOf(MapPoint centre, double pixelsPerDegree, double degrees = 0) {
  ViewTransform view;
  view.SetMatrix(Affine{pixelsPerDegree, 0, 0, pixelsPerDegree}.Through(centre, ToExact(kMapImageCentre)));
  view.ApplyLatitudeAspect(kMapImageCentre);
  view.RotateAbout(kMapImageCentre, ToRadians(degrees));
  return view;
}

double Length(MapPoint vector) { return std::hypot(vector.x, vector.y); }

TEST(ViewTransform, RoundsAwayFromZeroAndClamps) {
  ViewTransform view;
  ASSERT_TRUE(view.SetMatrix({1, 0, 0, 1}));
  EXPECT_EQ(view.WorldToScreen({2.5, -2.5}), (Point{3, -3}));
  EXPECT_EQ(view.WorldToScreen({3e9, -3e9}), (Point{2147483646, -2147483647}));
  EXPECT_FALSE(kMapImageRect.Contains(view.WorldToScreen({std::nan(""), 0})));
}

TEST(ViewTransform, CalibratesFromAnyNumberOfControlPoints) {
  const Affine shift = {1, 0, 0, 1, 40, -7};
  const Affine similarity = {3, -4, 4, 3, 10, 20};
  const Affine sheared = {5, 2, -1, 7, -30, 8};
  const MapPoint places[] = {{1, 2}, {9, 3}, {-4, 8}, {6, -5}, {0, 0}};
  for (const auto& [count, truth] : {std::pair{1U, shift}, {2, similarity}, {3, sheared}, {5, sheared}}) {
    std::vector<ControlPoint> points;
    for (const MapPoint place : std::span(places).first(count)) points.push_back({RoundToPixel(truth(place)), place});
    ViewTransform view;
    ASSERT_TRUE(view.CalibrateFromPoints(points)) << count;
    EXPECT_LT(Length(view.WorldToScreenExact({50, -60}) - truth({50, -60})), 1e-9) << count;
    EXPECT_LT(Length(view.ScreenToWorldExact(truth({50, -60})) - MapPoint{50, -60}), 1e-9) << count;
  }
}

TEST(ViewTransform, DegenerateControlPointsMakeItInvalid) {
  const std::vector<ControlPoint> cases[] = {{{{5, 5}, {0, 0}}, {{5, 5}, {1, 1}}},
                                             {{{0, 0}, {1, 1}}, {{5, 5}, {1, 1}}},
                                             {{{0, 0}, {0, 0}}, {{9, 0}, {1, 1}}, {{0, 9}, {2, 2}}}};
  for (const auto& points : cases) {
    ViewTransform view = ViewOf(kTown, 1000);
    EXPECT_FALSE(view.CalibrateFromPoints(points));
    EXPECT_EQ(view.WorldToScreen(kTown), Point{});
    EXPECT_FALSE(view.RotateAbout(kMapImageCentre, 1));
    EXPECT_FALSE(view.ZoomToWorldBox(kMapImageRect, {{0, 0}, {1, 1}}));
  }
}

TEST(ViewTransform, PansAndZooms) {
  ViewTransform view = ViewOf(kTown, 1000, 30);
  const MapPoint corner = view.ScreenToWorld({0, 0});
  const double scale = view.GetMapScale();
  ASSERT_TRUE(view.OffsetWorld({0.5, -0.25}));
  ASSERT_TRUE(view.ScaleBy(4));
  EXPECT_FALSE(view.ScaleBy(0));
  EXPECT_LT(Length(view.ScreenToWorld({0, 0}) - corner - MapPoint{0.5, -0.25}), 1e-12);
  EXPECT_NEAR(view.GetMapScale(), scale / 4, 1e-12);
  EXPECT_NEAR(ViewOf({0, 0}, 1000, 30).PixelsToWorldDistance(50), 0.05, 1e-12);
}

TEST(ViewTransform, EqualGroundLengthsEastAndNorthAreEquallyLongOnTheScreen) {
  for (const double latitude : {0.0, 45.0, 60.0, -34.0}) {
    for (const double degrees : {0, 30, 90, 200}) {
      const MapPoint centre = {10, -latitude};
      ViewTransform view = ViewOf({10, -20}, 50000, degrees);
      view.OffsetWorld(centre - view.ScreenToWorld(kMapImageCentre));
      ASSERT_TRUE(view.ApplyLatitudeAspect(kMapImageCentre));
      const auto onScreen = [&](MapPoint step) { return view.WorldToScreenExact(centre + step) - ToExact({191, 191}); };
      const MapPoint north = onScreen({0, -0.001});
      EXPECT_NEAR(Length(onScreen({0.001 / std::cos(ToRadians(latitude)), 0})) / Length(north), 1, 1e-6);
      EXPECT_NEAR(WrapToPi(std::atan2(north.x, -north.y) - ToRadians(degrees)), 0, 1e-6);
      EXPECT_NEAR(WrapToPi(view.Rotation() - ToRadians(degrees)), 0, 1e-9);
    }
  }
  EXPECT_NEAR(LatitudeCosine(-89.6), 0.05233595624, 1e-10);
  EXPECT_NEAR(LatitudeCosine(119.5), 0.5, 1e-10);
}

TEST(ViewTransform, IsUprightAgainAfterTurnsThatCancel) {
  ViewTransform view = ViewOf(kTown, 600000);
  for (const int degrees : {37, 111, 200, 12}) {
    view.RotateAbout(kMapImageCentre, ToRadians(degrees));
    view.ApplyLatitudeAspect(kMapImageCentre);
  }
  EXPECT_FALSE(view.IsMapRotated());
  EXPECT_EQ(view.WorldToScreen(kTown), kMapImageCentre);
}

TEST(ViewTransform, TheInscribedBoxIsLargeAndOnTheScreenAtEveryAngle) {
  for (const Rect rect : {kMapImageRect, Rect{0, 0, 239, 319}, Rect{10, 50, 380, 200}}) {
    for (int degrees = 0; degrees < 360; degrees += 5) {
      const ViewTransform view = ViewOf(kTown, 50000, degrees);
      const MapRect box = view.InscribedWorldBox(rect);
      EXPECT_TRUE(rect.Contains(view.WorldBoxToScreenRect(box))) << degrees;
      const double area = (box.max.x - box.min.x) * (box.max.y - box.min.y) * view.Forward().Determinant();
      EXPECT_GT(area, 0.48 * std::pow(std::min(rect.Width(), rect.Height()), 2)) << degrees;
    }
  }
}

TEST(ViewTransform, ZoomsToABoxInWholeSteps) {
  const ViewTransform view = ViewOf(kTown, 1000);
  const ViewParallelogram now = view.ScreenRectToParallelogram(kMapImageRect);
  for (const auto& [size, zoom] : {std::pair{2.0, std::pow(1.1, 8)}, {0.5, std::pow(1.1, -7)}, {0.0, 1.0}}) {
    const MapRect box = {{3, 4}, {3 + size * now.TopLength(), 4}};
    const auto shape = view.ZoomToWorldBox(kMapImageRect, box, 1.1);
    ASSERT_TRUE(shape);
    EXPECT_NEAR(shape->LeftLength() / now.LeftLength(), zoom, 1e-9);
    EXPECT_LT(Length(shape->Centre() - CentreOf(box)), 1e-12);
  }
}

TEST(ViewParallelogram, TakesAnAspectByGrowing) {
  const ViewParallelogram square = {{0, 0}, {2, 0}, {0, 2}};
  EXPECT_EQ(square.MatchParallelogramAspect({{0, 0}, {30, 0}, {0, 10}}).topRight, (MapPoint{4, 0}));
  EXPECT_EQ(square.MatchParallelogramAspect({{0, 0}, {10, 0}, {0, 20}}).bottomLeft, (MapPoint{0, 3}));
}

TEST(GridProjection, AgreesWithTheViewForAGridOverTheWholeWorld) {
  const UnitFrame frame = {{1e-5, 2e-5}, {-180, -90}};
  const UnitPoint town = frame.ToUnits(kTown);
  for (const double degrees : {0, 30}) {
    const ViewTransform view = ViewOf(kTown, 600000, degrees);
    const GridProjection projection(view, frame);
    for (const UnitPoint point : {UnitPoint{town.x + 31, town.y - 15}, {0, 0}, {INT32_MAX, INT32_MIN}}) {
      EXPECT_EQ(projection.FixedToScreen(point), view.WorldToScreen(frame.ToMap(point)));
    }
    const UnitBox box = {town, {town.x + 20, town.y + 9}};
    EXPECT_EQ(projection.FixedRectToScreenBox(box), view.WorldBoxToScreenRect(frame.ToMap(box)));
  }
}

}  // namespace
}  // namespace plotvista
