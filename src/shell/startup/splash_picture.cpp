#include "shell/startup/splash_picture.h"

#include <cmath>
#include <vector>

#include "base/angles.h"
#include "kit/theme.h"

namespace plotvista {
namespace {

constexpr Point kSummit{132, 208};
constexpr Point kParcel[] = {{58, 186}, {136, 148}, {194, 204}, {158, 272}, {76, 256}};
constexpr Rect kNameBand{0, 48, kScreenRect.right, 103};

std::vector<Point> ContourLine(int radius) {
  std::vector<Point> points;
  for (int degrees = 0; degrees < 360; degrees += 4) {
    const double angle = ToRadians(static_cast<double>(degrees));
    const double reach = radius * (1 + 0.13 * std::sin(2 * angle + 1) + 0.07 * std::sin(3 * angle + radius / 60.0));
    points.push_back(kSummit +
                     Point{static_cast<int>(reach * std::cos(angle)), static_cast<int>(reach * std::sin(angle))});
  }
  return points;
}

}  // namespace

void DrawSplashBitmap(Painter& painter) {
  constexpr int kOutermost = 252;
  constexpr int kSpacing = 20;
  painter.FillRect(kScreenRect, theme::kTitleBar);
  for (int radius = kOutermost; radius > 0; radius -= kSpacing) {
    const std::vector<Point> contour = ContourLine(radius);
    const Colour ground = Blend(theme::kTitleBar, colour::SteelBlue, kOutermost - radius);
    painter.FillPolygon(contour, ground);
    painter.DrawPolygon(contour, Blend(ground, colour::White, 40));
  }

  painter.DrawPolygon(kParcel, {colour::White, 2});
  for (const Point corner : kParcel) {
    painter.FillCircle(corner, 6, colour::White);
    painter.FillCircle(corner, 4, colour::Orange);
  }

  painter.FillRect(kNameBand, theme::kTitleBar);
  painter.DrawText(kNameBand, kProgramName, {FontId::BArial32, Align::Centre, colour::White});
}

}  // namespace plotvista
