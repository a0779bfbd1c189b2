#include "mapview/gfx/map_painter.h"

#include <gtest/gtest.h>

#include "mapview/gfx/draw_styles.h"
#include "mapview/gfx/map_canvas.h"

namespace plotvista {
namespace {

using Points = std::vector<Point>;
constexpr int kFar = 2'000'000'000;

class MapPainterTest : public testing::Test {
 protected:
  MapPainterTest() { canvas.FillDrawTarget(kGround); }

  Colour At(int x, int y) const { return canvas.Image().At({x, y}); }
  std::ptrdiff_t Count(Colour colour) const { return std::ranges::count(canvas.Image().Pixels(), colour); }
  std::vector<Colour> Column(int x, int top, int bottom) const {
    std::vector<Colour> pixels;
    for (int y = top; y <= bottom; ++y) pixels.push_back(At(x, y));
    return pixels;
  }

  static constexpr Colour kGround = colour::PaleYellow;
  MapCanvas canvas;
  MapPainter painter = canvas.Paint();
};

TEST_F(MapPainterTest, InvertingShowsOnAnyColourAndUndoesItself) {
  painter.DrawLine({{0, 100}, {383, 100}}, colour::Black, 9);
  const Surface before = canvas.Image();
  for (const Segment line : {Segment{{20, 20}, {300, 250}}, {{7, 100}, {7, 100}}, {{-kFar, 90}, {kFar, 110}}}) {
    painter.InvertLine(line, 3);
    EXPECT_NE(canvas.Image(), before);
    painter.InvertLine(line, 3);
    EXPECT_EQ(canvas.Image(), before);
  }
}

TEST_F(MapPainterTest, ALineFromFarOutsideKeepsItsSlopeAndStaysInTheClip) {
  canvas.Paint({10, 0, 109, 383}).DrawCasedPolyline(Points{{-kFar, -kFar}, {50, 50}, {70, 70}, {kFar, kFar}}, {});
  EXPECT_EQ(Count(colour::Black), 100);
  for (int i = 10; i < 110; ++i) EXPECT_EQ(At(i, i), colour::Black) << i;
}

TEST_F(MapPainterTest, StylesGiveCasedLinesInTheirOwnOrTheLayersColour) {
  using namespace colour;
  const std::pair<int, std::vector<Colour>> cases[] = {
      {line_style::None, {kGround, kGround, kGround, kGround, kGround}},
      {2, {kGround, Black, Red, Black, kGround}},
      {16, {kGround, kGround, Blue, kGround, kGround}},
      {line_style::ActiveLeg, {Red, DarkRed, DarkRed, DarkRed, Red}},
      {37, {kGround, Black, Blue, Black, kGround}},
      {38, {kGround, kGround, Black, kGround, kGround}}};
  for (const auto& [style, across] : cases) {
    canvas.FillDrawTarget(kGround);
    DrawStyledLine(painter, style, {{10, 50}, {90, 50}}, Blue);
    EXPECT_EQ(Column(40, 48, 52), across) << style;
  }
  EXPECT_EQ(AreaStyle(area_style::Solid, Blue).fill, Blue);
  EXPECT_EQ(AreaStyle(14, Blue).fill, White);
  EXPECT_FALSE(AreaStyle(21, Blue).fill);
  EXPECT_TRUE(AreaStyle(21, Blue).outline);
}

TEST_F(MapPainterTest, FillsAroundHolesHoweverLargeTheArea) {
  for (const int reach : {1000, kFar}) {
    RingList rings;
    rings.Add(Points{{-reach, -reach}, {reach, -reach}, {reach, reach}, {-reach, reach}});
    rings.Add(Points{{100, 100}, {200, 100}, {200, 150}, {100, 150}, {100, 100}});
    rings.Add(Points{});
    canvas.FillDrawTarget(kGround);
    painter.FillPolygon(rings, colour::Blue);
    EXPECT_EQ(Count(kGround), 99 * 49) << reach;
    EXPECT_EQ(At(150, 125), kGround);
  }
}

TEST_F(MapPainterTest, UpwardTextIsTheSameTextTurned) {
  for (const TextBacking backing : {TextBacking::None, TextBacking::Shadow, TextBacking::Halo, TextBacking::Box}) {
    canvas.FillDrawTarget(kGround);
    ASSERT_TRUE(painter.DrawText({10, 10}, "Rue \xC9mile", {.backing = backing}));
    ASSERT_TRUE(painter.DrawTextUpward({200, 300}, "Rue \xC9mile", {.backing = backing}));
    EXPECT_GT(Count(colour::Black), 100);
    EXPECT_EQ(Count(colour::White) > 0, backing != TextBacking::None);
    for (int y = -2; y < 14; ++y) {
      for (int x = -2; x < 70; ++x) ASSERT_EQ(At(10 + x, 10 + y), At(200 + y, 300 - x));
    }
  }
}

TEST_F(MapPainterTest, LeavesOutWhatDoesNotFit) {
  const Surface before = canvas.Image();
  EXPECT_FALSE(painter.DrawText({-1, 10}, "Quay", {}));
  EXPECT_FALSE(painter.DrawText({10, 380}, "Quay", {}));
  EXPECT_FALSE(painter.DrawTextUpward({380, 100}, "Quay", {}));
  EXPECT_FALSE(painter.DrawTextCentred({-2147483647, 10}, "Quay", {}));
  painter.DrawSymbolBitmap(CursorPicture(), {2147483646, -2147483647});
  EXPECT_EQ(canvas.Image(), before);
}

TEST_F(MapPainterTest, PresentsAPartOfTheImage) {
  painter.DrawLine({{191, 191}, {191, 191}}, colour::Red);
  Surface screen(kScreenWidth, kScreenHeight);
  Painter onScreen(screen);
  canvas.PresentCanvasToScreen(onScreen, {0, 0, 239, 259}, {72, 62});
  EXPECT_EQ(screen.At({119, 129}), colour::Red);
  EXPECT_EQ(screen.At({239, 259}), kGround);
  EXPECT_EQ(screen.At({0, 260}), colour::White);
}

}  // namespace
}  // namespace plotvista
