#include "mapview/view/scale_bar.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "core/geodesy/great_circle.h"
#include "core/store/settings.h"
#include "core/values/units.h"
#include "mapview/gfx/map_painter.h"

namespace plotvista {
namespace {

struct ScaleUnits {
  float shortSpanLimit;  ///< Metres
  const char* small;
  const char* large;
};
/// In the order of DistanceUnit.
constexpr ScaleUnits kScaleUnits[] = {
    {290, "Yd", "nm"}, {290, "ft", "mi"}, {950, "m ", "km"}, {290, "Yd", "mi"}, {290, "ft", "mi"}};

struct RoundingStep {
  double from;
  double step;
};
constexpr RoundingStep kRoundingSteps[] = {{500, 100},  {200, 50},   {100, 20},    {50, 10},      {20, 5},
                                           {10, 2},     {5, 1},      {2, 0.5},     {1, 0.2},      {0.5, 0.1},
                                           {0.2, 0.05}, {0.1, 0.02}, {0.05, 0.01}, {0.02, 0.005}, {0, 0.002}};
constexpr double kLargestScaleValue = 10000;

double RoundScaleValue(double value) {
  for (const auto [from, step] : kRoundingSteps) {
    if (value >= from) return std::min(std::floor(value / step + 0.5) * step, kLargestScaleValue);
  }
  return 0;
}

}  // namespace

float ScaleBarLength(const MapWorld& world) {
  const Point half{kScaleBarWidth / 2, 0};
  return ComputeDistanceBearing(world.ScreenToGeographic(kMapImageCentre - half),
                                world.ScreenToGeographic(kMapImageCentre + half))
      .length;
}

std::string FormatScaleValue(float metres, DistanceUnit unit) {
  const ScaleUnits& names = kScaleUnits[static_cast<std::size_t>(unit)];
  const bool small = metres < names.shortSpanLimit;
  const double value = RoundScaleValue(metres * (small ? UnitsOf(unit).small : UnitsOf(unit).large).perMetre);
  const int decimals = value < 10 ? 2 : value < 100 ? 1 : 0;  // Three digits.
  return Format("%4.*f%s", decimals, value, small ? names.small : names.large);
}

void DrawScaleBar(Painter& painter, Point topLeft, const MapWorld& world) {
  constexpr int kShortestHalf = 2;
  const Rect bar = Rect::At(topLeft, kScaleBarWidth + 1, kScaleBarHeight);
  const std::string label(Trim(FormatScaleValue(ScaleBarLength(world), ReadSettings(setting::DistanceUnit))));
  const int indent = (bar.Width() - TextWidth(label, map_font::Label)) / 2;
  painter.DrawText(topLeft + Point{indent, 0}, label, map_font::Label, colour::Black);

  const int half = std::max(indent - 2, kShortestHalf);
  const int middle = bar.Centre().y;
  painter.FillRect({bar.left, bar.top, bar.left, bar.bottom}, colour::Black);
  painter.FillRect({bar.right, bar.top, bar.right, bar.bottom}, colour::Black);
  painter.FillRect({bar.left, middle, bar.left + half - 1, middle + 1}, colour::Black);
  painter.FillRect({bar.right - half + 1, middle, bar.right, middle + 1}, colour::Black);
}

}  // namespace plotvista
