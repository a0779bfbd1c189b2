#include "mapview/geometry/clipping.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace plotvista {
namespace {

constexpr Rect kRect = {0, 0, 100, 100};

/// By the even-odd rule.
bool Encloses(std::span<const Point> ring, Point point) {
  bool inside = false;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const Point a = ring[i] - point;
    const Point b = ring[(i + 1) % ring.size()] - point;
    if ((a.y > 0) != (b.y > 0) && a.x - 1.0 * a.y * (b.x - a.x) / (b.y - a.y) > 0) inside = !inside;
  }
  return inside;
}

double DistanceToRing(std::span<const Point> ring, Point point) {
  double nearest = HUGE_VAL;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const Point a = point - ring[i];
    const Point edge = ring[(i + 1) % ring.size()] - ring[i];
    const double along = (a.x * edge.x + a.y * edge.y) / std::max<double>(1, edge.x * edge.x + edge.y * edge.y);
    const double t = std::clamp(along, 0.0, 1.0);
    nearest = std::min(nearest, std::hypot(a.x - t * edge.x, a.y - t * edge.y));
  }
  return nearest;
}

TEST(Clipping, Segments) {
  const std::pair<Segment, std::optional<Segment>> cases[] = {
      {{{10, 20}, {90, 30}}, Segment{{10, 20}, {90, 30}}},
      {{{150, 50}, {-50, 0}}, Segment{{100, 37}, {0, 12}}},
      {{{40, -9}, {40, 500}}, Segment{{40, 0}, {40, 100}}},
      {{{-5, 100}, {7, 100}}, Segment{{0, 100}, {7, 100}}},
      {{{-10, 10}, {10, -10}}, Segment{{0, 0}, {0, 0}}},
      {{{5, 5}, {5, 5}}, Segment{{5, 5}, {5, 5}}},
      {{{-2147483647, -2147483647}, {2147483646, 2147483646}}, Segment{{0, 0}, {100, 100}}},
      {{{-10, 9}, {9, -10}}, std::nullopt},
      {{{101, 0}, {101, 100}}, std::nullopt},
      {{{-1, -1}, {-1, -1}}, std::nullopt},
      {{{200, 50}, {110, 50}}, std::nullopt}};
  for (const auto& [segment, expected] : cases) {
    EXPECT_EQ(ClipSegmentToRect(segment, kRect), expected) << segment.from.x << ", " << segment.from.y;
  }
}

TEST(Clipping, RingsInsideAroundAndBeside) {
  using Ring = std::vector<Point>;
  EXPECT_EQ(ClipPointListToRect(Ring{{10, 10}, {90, 10}, {90, 90}, {10, 10}}, kRect),
            (Ring{{90, 10}, {90, 90}, {10, 10}}));
  EXPECT_EQ(ClipPointListToRect(Ring{{-50, -50}, {150, -50}, {150, 150}, {-50, 150}}, kRect),
            (Ring{{100, 0}, {100, 100}, {0, 100}, {0, 0}}));
  EXPECT_EQ(ClipPointListToRect(Ring{{-50, 10}, {-10, 10}, {-10, 90}}, kRect), Ring{});
}

TEST(Clipping, ARandomRingCoversTheSamePixelsAfterwards) {
  std::mt19937 random(1);
  for (int trial = 0; trial < 3000; ++trial) {
    // On the coarse grid many corners and edges lie on the border.
    const int grid = trial % 2 == 0 ? 50 : 1;
    const auto coordinate = [&] { return static_cast<int>(random() % 350) / grid * grid - 100; };
    std::vector<Point> ring(3 + random() % 6);
    for (Point& point : ring) point = {coordinate(), coordinate()};

    const std::vector<Point> clipped = ClipPointListToRect(ring, kRect);
    for (const Point point : clipped) ASSERT_TRUE(kRect.Contains(point)) << trial;
    for (const Point probe : {Point{3, 4}, {96, 7}, {47, 55}, {6, 93}, {95, 97}}) {
      if (DistanceToRing(ring, probe) < 1.5) continue;
      ASSERT_EQ(Encloses(clipped, probe), Encloses(ring, probe)) << trial;
    }
  }
}

TEST(Clipping, AShortenedRingCoversExactlyTheSame) {
  std::mt19937 random(1);
  std::size_t before = 0, after = 0;
  for (int trial = 0; trial < 500; ++trial) {
    // Like a coast, it wanders through the rectangle and all round it.
    std::vector<Point> ring = {{50, 50}};
    const auto step = [&] { return static_cast<int>(random() % 121) - 60; };
    while (ring.size() < 60) ring.push_back(ring.back() + Point{step(), step()});

    const std::vector<Point> shortened = ShortenRingOutsideRect(ring, kRect);
    before += ring.size();
    after += shortened.size();
    for (int y = 0; y <= 100; y += 10) {
      for (int x = 0; x <= 100; x += 10) ASSERT_EQ(Encloses(shortened, {x, y}), Encloses(ring, {x, y})) << trial;
    }
  }
  EXPECT_LT(after, before / 2);
}

}  // namespace
}  // namespace plotvista
