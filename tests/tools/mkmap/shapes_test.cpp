#include <gmock/gmock.h>

#include <random>
#include <ranges>

#include "tools/mkmap/import/area_cutter.h"
#include "tools/mkmap/import/line_work.h"

namespace plotvista::mkmap {
namespace {

using testing::ElementsAre;

bool Encloses(const Area& area, double x, double y) {
  bool inside = false;
  for (const Ring& ring : area) {
    for (std::size_t i = 0; i < ring.size(); ++i) {
      const UnitPoint a = ring[i].point, b = ring[(i + 1) % ring.size()].point;
      if ((a.y > y) != (b.y > y) && x < a.x + (y - a.y) * (b.x - a.x) / (b.y - a.y)) inside = !inside;
    }
  }
  return inside;
}

double VisibleLength(const Area& area) {
  double length = 0;
  for (const Ring& ring : area) {
    for (std::size_t i = 0; i < ring.size(); ++i) {
      const UnitPoint a = ring[i].point, b = ring[(i + 1) % ring.size()].point;
      if (ring[i].edgeVisible) length += std::hypot(b.x - a.x, b.y - a.y);
    }
  }
  return length;
}

// Upright and level edges on a coarse grid: crossings are exact, and many vertices and edges lie on the cuts.
TEST(CutArea, KeepsTheFillOfTangledRings) {
  std::mt19937 random(1);
  const auto coordinate = [&] { return static_cast<int>(random() % 33); };
  for (int round = 0; round < 20; ++round) {
    Area area(6);
    for (Ring& ring : area) {
      for (int corner = 0; corner < 5; ++corner) ring.insert(ring.end(), 2, {{coordinate(), coordinate()}});
      for (std::size_t i = 1; i < ring.size(); i += 2) ring[i].point.x = ring[(i + 1) % ring.size()].point.x;
    }
    const std::vector<Area> pieces = CutArea(area, 40);
    ASSERT_GT(pieces.size(), 2U);
    for (double x = 0.5; x < 33; ++x) {
      for (double y = 0.5; y < 33; ++y) {
        ASSERT_EQ(std::ranges::count_if(pieces, [&](const Area& piece) { return Encloses(piece, x, y); }),
                  Encloses(area, x, y));
      }
    }
  }
}

TEST(CutArea, OutlinesOnlyTheOriginalEdges) {
  Area area;
  for (const double radius : {100'000.0, 60'000.0, 20'000.0}) {
    Ring& ring = area.emplace_back();
    for (int i = 0; i < 300; ++i) {
      const double reach = radius * (1 + 0.2 * std::sin(i)), angle = i * std::numbers::pi / 150;
      ring.push_back({{static_cast<int>(reach * std::cos(angle)), static_cast<int>(reach * std::sin(angle))}});
    }
  }
  double length = 0;
  for (const Area& piece : CutArea(area, 100)) {
    EXPECT_LE(std::ranges::distance(piece | std::views::join), 100);
    length += VisibleLength(piece);
  }
  EXPECT_NEAR(length, VisibleLength(area), 50);
}

TEST(LineWork, JoinsThinsAndCuts) {
  const Polyline apart{{0, 9}, {5, 9}};
  const Polyline whole{{0, 0}, {10, 1}, {20, 0}, {20, 10}, {40, 10}};
  EXPECT_THAT(JoinLines({{{10, 1}, {20, 0}}, apart, {{40, 10}, {20, 10}, {20, 0}}, {{0, 0}, {10, 1}}}),
              ElementsAre(whole, apart));
  EXPECT_EQ(SimplifyLine(whole, 1), (Polyline{{0, 0}, {20, 0}, {20, 10}, {40, 10}}));
  EXPECT_EQ(SimplifyLine(whole, 0.9), whole);
  EXPECT_THAT(CutLine(whole, 3),
              ElementsAre(Polyline{{0, 0}, {10, 1}, {20, 0}}, Polyline{{20, 0}, {20, 10}, {40, 10}}));
}

}  // namespace
}  // namespace plotvista::mkmap
