#include "kit/drawing/painter.h"

#include <gmock/gmock.h>

#include "tests/kit/bitmap.h"
#include "tests/support/screen/test_screen.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

std::vector<std::string> Drawn(int width, int height, const std::function<void(Painter)>& draw) {
  Surface surface(width, height);
  draw(Painter(surface));
  std::vector<std::string> rows(height);
  for (int y = 0; y < height; ++y) {
    for (const Colour pixel : surface.Row(y)) rows[y] += pixel == colour::White ? '.' : '#';
  }
  return rows;
}

TEST(Painter, ShapesCoverExactlyTheirPixels) {
  constexpr Colour ink = colour::Black;
  EXPECT_THAT(Drawn(6, 3,
                    [](Painter p) {
                      p.DrawLine({0, 0}, {5, 2}, colour::Black);
                    }),
              ElementsAre("##....", "..##..", "....##"));
  EXPECT_THAT(Drawn(8, 3,
                    [&](Painter p) {
                      p.DrawLine({0, 1}, {7, 1}, {ink, 3, 0x66666666});
                    }),
              ElementsAre(".##..##.", ".##..##.", ".##..##."));
  EXPECT_THAT(Drawn(5, 5,
                    [&](Painter p) {
                      p.DrawCircle({2, 2}, 2, ink);
                    }),
              ElementsAre(".###.", "#...#", "#...#", "#...#", ".###."));
  EXPECT_THAT(Drawn(5, 5,
                    [&](Painter p) {
                      p.FillPie({2, 2}, 2, 270, 90, ink);
                    }),
              ElementsAre("..##.", "..###", "..###", "..###", "..##."));
  const Point notched[] = {{0, 0}, {3, 3}, {6, 0}, {6, 4}, {0, 4}};
  EXPECT_THAT(Drawn(7, 5, [&](Painter p) { p.FillPolygon(notched, ink); }),
              ElementsAre("#.....#", "##...##", "###.###", "#######", "#######"));
  constexpr std::string_view kArt[] = {"3.3", ".3"};
  EXPECT_THAT(Drawn(3, 2, [&](Painter p) { p.DrawSurface({-1, 0}, MakeBitmap(kArt)); }), ElementsAre(".#.", "#.."));
}

void DrawSampler(Painter painter) {
  constexpr int kFar = 1 << 28;
  const Point wedge[] = {{-kFar, 300}, {200, 260}, {150, kFar}};
  const Point zigzag[] = {{10, 150}, {60, 200}, {110, 150}, {230, 180}};
  painter.FillPolygon(wedge, colour::PaleGreen);
  painter.DrawLine({-kFar, 240 + kFar / 8}, {kFar, 240 - kFar / 8}, {colour::Red, 1, 0xF0F0F0F0});
  painter.DrawPolyline(zigzag, {colour::Orange, 7});
  painter.DrawCircle({60, 95}, 40, colour::Black);
  painter.FillPie({60, 95}, 34, 30, 150, colour::SteelBlue);
  painter.DrawArc({170, 105}, 45, -20, 200, colour::Red, 3);
  painter.FillCircle({170, 105}, 12, colour::Green);
  for (int number = 0; number < symbol::kWaypointCount; ++number) {
    const std::string glyph{symbol::Waypoint(number)};
    painter.DrawText({4 + number % 17 * 14, 4 + number / 17 * 14}, glyph, FontId::Symbols, colour::Black);
  }
  const std::string marks{symbol::LeftArrow, symbol::Sun, symbol::Pointer, symbol::Moon, symbol::RightArrow};
  painter.DrawText({150, 32}, marks, FontId::Symbols, colour::Blue);
}

TEST(Painter, ClippingChangesNothingInsideAndTouchesNothingOutside) {
  Surface whole(kScreenWidth, kScreenHeight);
  DrawSampler(Painter(whole));
  for (const Rect clip : {Rect{35, 8, 171, 283}, Rect{-9, 170, 70, 400}, Rect{}}) {
    Surface clipped(kScreenWidth, kScreenHeight);
    Surface expected = clipped;
    DrawSampler(Painter(clipped).Clipped(clip));
    Painter(expected).DrawSurface(clip.TopLeft(), whole, clip);
    EXPECT_TRUE(clipped == expected) << clip.left;
  }
}

TEST(PainterThreads, AWindowsOwnDrawingStaysBehindAPopup) {
  struct Sampler : KitWindow {
    void Draw(Painter& painter) override {
      KitWindow::Draw(painter);
      DrawSampler(painter);
    }
  };
  TestScreen screen;
  screen.Open<Sampler>();
  screen.ExpectTidy("kit-shapes");
  auto& popup = screen.Open<KitWindow>(Rect{150, 90, 190, 120});
  screen.Refresh();
  EXPECT_EQ(screen.Picture().At({170, 105}), theme::kWindow);
  popup.Destroy();
  EXPECT_EQ(screen.Picture().At({170, 105}), colour::Green);
}

}  // namespace
}  // namespace plotvista::test
