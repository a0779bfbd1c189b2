#include <gmock/gmock.h>

#include "kit/input/keypad.h"

namespace plotvista::test {
namespace {

TEST(WindowLayout, FillsEveryWindowAndTakesTapsWhereTheyAreSeen) {
  const std::vector<Keypad> keypads = MakeKeypads();
  // Whole windows, a panel and a title bar off them, and one smaller than the face, as a tiling desktop may make it.
  for (const auto& [width, height] : {std::pair(240, 416),
                                      {480, 832},
                                      {800, 1280},
                                      {800, 1211},
                                      {1280, 800},
                                      {1280, 731},
                                      {1024, 600},
                                      {1920, 1080},
                                      {501, 500},
                                      {300, 200}}) {
    SCOPED_TRACE(testing::Message() << width << " x " << height);
    const WindowLayout layout(keypads, width, height);
    const Rect window = Rect::At({0, 0}, width, height);
    const Rect place = layout.Place();
    EXPECT_TRUE(window.Contains(place));
    EXPECT_TRUE(place.Width() == width || place.Height() == height);
    EXPECT_EQ(layout.Keys().area.left > 0, width > height) << "the keypad is beside the screen, or below it";

    Surface face(layout.Keys().Face().Width(), layout.Keys().Face().Height(), colour::Black);
    EXPECT_EQ(layout.PixelAt(place.TopLeft()), Point());
    EXPECT_EQ(layout.PixelAt({place.right, place.bottom}), (Point{face.Width() - 1, face.Height() - 1}));
    EXPECT_EQ(layout.PixelAt(place.TopLeft() - Point{1, 1}), (Point{-1, -1}));
    EXPECT_EQ(layout.PixelAt({place.right + 1, place.bottom + 1}), (Point{face.Width(), face.Height()}));

    if (place.Width() < face.Width()) continue;
    for (int y = 0; y < face.Height(); ++y) {
      for (int x = y % 2; x < face.Width(); x += 2) face.At({x, y}) = colour::White;
    }
    int y = place.top;
    int wrong = 0;
    layout.Enlarge(face, [&](std::span<const std::uint32_t> row) {
      ASSERT_EQ(row.size(), place.Width());
      for (int x = place.left; x <= place.right; ++x) {
        const int green = row[x - place.left] >> 8 & 255;
        const bool white = face.At(layout.PixelAt({x, y})) == colour::White;
        wrong += white ? green < 126 : green > 129;
      }
      ++y;
    });
    EXPECT_EQ(y, place.bottom + 1);
    EXPECT_EQ(wrong, 0);
  }
}

TEST(WindowLayout, TheFirstWindowFillsATabletAndLeavesRoomOnALargeDesktop) {
  const std::vector<Keypad> keypads = MakeKeypads();
  struct Case {
    int width;
    int height;
    bool fillsDesktop;
  };
  for (const auto& [width, height, fillsDesktop] : {Case{1280, 800, true},
                                                    {800, 1280, true},
                                                    {1024, 600, true},
                                                    {600, 1024, true},
                                                    {1920, 1080, true},
                                                    {2560, 1600, true},
                                                    {1600, 2560, true},
                                                    {3840, 2160, false}}) {
    SCOPED_TRACE(testing::Message() << width << " x " << height);
    const FirstWindow window = PlanFirstWindow(keypads, width, height);
    EXPECT_EQ(window.fillsDesktop, fillsDesktop);
    // Also a window that is no longer maximised lies on the desktop as a whole, and the keypad fills the rest of it.
    constexpr int kFrame = 5, kTitleBar = 37, kPanel = 32;
    EXPECT_LE(window.width + 2 * kFrame, width);
    EXPECT_LE(kPanel + kTitleBar + window.height, height);
    const Rect place = WindowLayout(keypads, window.width, window.height).Place();
    EXPECT_LE(window.width - place.Width() + window.height - place.Height(), 2);
  }
}

}  // namespace
}  // namespace plotvista::test
