#include "mapview/art/map_art.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

#include "base/angles.h"
#include "mapstore/config/poi_icons.h"
#include "mapview/art/design.h"
#include "mapview/art/icon_pictures.h"
#include "mapview/gfx/draw_styles.h"
#include "platform/display/png.h"

namespace plotvista {
namespace {

/// The pixels of that colour, counted from the middle.
std::vector<Point> PixelsOf(const Surface& picture, Colour colour) {
  std::vector<Point> pixels;
  for (int y = 0; y < picture.Height(); ++y) {
    for (int x = 0; x < picture.Width(); ++x) {
      if (picture.At({x, y}) == colour) pixels.push_back({x - picture.Width() / 2, y - picture.Height() / 2});
    }
  }
  return pixels;
}

/// How far the mean of the pixels lies from a bearing, in degrees.
double AngleFrom(double degrees, const std::vector<Point>& pixels) {
  Point sum;
  for (const Point pixel : pixels) sum = sum + pixel;
  return std::abs(ToDegrees(WrapToPi(std::atan2(sum.x, -sum.y) - ToRadians(degrees))));
}

void SaveContactSheet(const std::filesystem::path& file) {
  constexpr int kCell = 20;
  constexpr int kColumns = 17;
  constexpr int kRows = 11;
  Surface sheet(kCell * kColumns, kCell * kRows, colour::PaleYellow);
  MapPainter painter{Painter(sheet)};
  int cell = 0;
  const auto next = [&] {
    const auto [row, column] = std::div(cell++, kColumns);
    return Point{column * kCell + kCell / 2, row * kCell + kCell / 2};
  };
  for (int i = 0; i < kBuiltInSymbolCount; ++i) painter.DrawSymbolBitmap(*BuiltInSymbol(i), next());
  for (const Shield shield : {Shield::Interstate, Shield::State, Shield::Us}) {
    DrawSymbolAndText(painter, ShieldStyle(shield, 3), next(), "101");
  }
  for (int i = 0; i <= kNoDirectionMarker; ++i) painter.DrawSymbolBitmap(PositionMarker(i), next());
  for (int degrees = 0; degrees < 360; degrees += 45) painter.DrawSymbolBitmap(NorthArrow(degrees), next());
  painter.DrawSymbolBitmap(CursorPicture(), next());
  cell = kColumns * (kRows - 1);
  for (const std::string_view number : {"7", "A8", "D6007", "AB-1234"}) {
    ++cell;
    DrawSymbolAndText(painter, ShieldStyle(Shield::ByLength, number.size()), next(), number);
  }
  EXPECT_TRUE(SavePng(sheet, file, 4));
}

TEST(MapArt, EverySymbolHasAPictureOfItsOwn) {
  for (int number = 0; number < kBuiltInSymbolCount; ++number) {
    const Surface& picture = *BuiltInSymbol(number);
    const int size = number == 19 || number == 23 || number == 34 ? 4 : number == 21 ? 8 : 13;
    ASSERT_EQ(picture.Bounds(), Rect::At({}, size, size)) << number;
    EXPECT_LT(std::ssize(PixelsOf(picture, *picture.Transparent())), size * size * 2 / 3) << number;
    for (int other = number < kFirstJobSymbol ? 0 : kFirstJobSymbol; other < number; ++other) {
      EXPECT_NE(picture, *BuiltInSymbol(other)) << number << " and " << other;
    }
  }
  EXPECT_EQ(BuiltInSymbol(203), nullptr);
  EXPECT_EQ(GetWaypointIconImage(-1), *BuiltInSymbol(0));
  if (const char* const folder = std::getenv("PLOTVISTA_SHOTS")) {
    SaveContactSheet(std::filesystem::path(folder) / "map-artwork.png");
  }
}

TEST(MapArt, SymbolsHaveTheNamesThatMapsUse) {
  for (const artwork::Design& design : artwork::Designs()) {
    if (design.number < 0 || design.number >= kFirstJobSymbol) continue;
    EXPECT_EQ(SymbolNumber(design.name), design.number) << design.name;
  }
  for (int style = 1; style <= point_style::Dot; ++style) EXPECT_NE(PointSymbol(style), nullptr) << style;
  EXPECT_EQ(*PointSymbol(24), *BuiltInSymbol(SymbolNumber("FERRY_TERM")));
  EXPECT_EQ(PointSymbol(11)->Width(), 36);
  EXPECT_EQ(PointSymbol(0), nullptr);
  EXPECT_EQ(PointSymbol(34), PointSymbol(point_style::Dot));
}

TEST(MapArt, ArrowsPointTheirWay) {
  const Colour arrow = PositionMarker(0).At({8, 8});
  for (int marker = 0; marker < kNoDirectionMarker; ++marker) {
    // The wings reach as far out as the tip, but nothing lies far out straight behind it.
    const auto reaches = [&](double degrees) {
      return std::ranges::any_of(PixelsOf(PositionMarker(marker), arrow),
                                 [&](Point p) { return std::hypot(p.x, p.y) > 5 && AngleFrom(degrees, {p}) < 8; });
    };
    EXPECT_TRUE(reaches(marker * 22.5)) << marker;
    EXPECT_FALSE(reaches(marker * 22.5 + 180)) << marker;
  }
  const Colour needle = NorthArrow(0).At({8, 5});
  for (const auto& [degrees, shown] : {std::pair{22, 0}, {23, 45}, {180, 180}, {337, 315}, {338, 0}, {-90, 270}}) {
    EXPECT_LT(AngleFrom(shown, PixelsOf(NorthArrow(degrees), needle)), 5) << degrees;
  }
}

TEST(IconPicture, ReadsPaddedColumnsOfColourSlots) {
  IconBitmap icon = {.width = 2, .height = 3, .bitsPerPixel = 4, .image = {0x74, 0x0F, 0x69, 0xEF}, .mask = {}};
  const std::optional<Surface> opaque = IconPicture(icon);
  ASSERT_TRUE(opaque);
  using namespace colour;
  EXPECT_TRUE(std::ranges::equal(opaque->Pixels(), std::array{Red, Blue, Blue, DarkRed, White, Black}));
  EXPECT_FALSE(opaque->Transparent());

  icon = {.width = 1, .height = 2, .bitsPerPixel = 1, .image = {0x40}, .mask = {0x80}};
  EXPECT_TRUE(std::ranges::equal(IconPicture(icon)->Pixels(), std::array{White, DarkGrey}));
  EXPECT_EQ(IconPicture(icon)->Transparent(), White);

  EXPECT_FALSE(IconPicture({.width = 1, .height = 1, .bitsPerPixel = 8, .image = {200}, .mask = {}}));
  EXPECT_FALSE(IconPicture({.width = 2, .height = 3, .bitsPerPixel = 4, .image = {1, 2, 3}, .mask = {}}));
}

}  // namespace
}  // namespace plotvista
