#include "navscreens/pages/speed_page.h"

#include <algorithm>
#include <array>

#include "base/measures.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/values/units.h"
#include "navscreens/pages/instrument_drawing.h"

namespace plotvista {
namespace {

constexpr Rect kDialArea{2, 142, 237, 261};
constexpr Rect kOdometerArea{2, 263, 237, 317};

constexpr int kStepsPerUnit = 180;
/// The half circle has nine divisions; each scale is given by the speed units in one.
constexpr int kDivisions = 9;
constexpr std::array kUnitsPerDivision = {1, 5, 10, 20, 40, 80, 160};
/// The peak stays this far above the speed, and loses this fraction at each refresh while the speed is lower.
constexpr int kPeakMargin = 3;
constexpr int kPeakDecayDivisor = 64;

constexpr int kRadius = 108;
constexpr int kCentreAboveBottom = 9;
constexpr int kLongTick = 20;
constexpr int kShortTick = 14;
constexpr int kLabelInset = 32;
constexpr int kHubRadius = 12;
constexpr int kBandWidth = 3;
constexpr Pen kNeedle{colour::Red, 3};

/// In the order of SpeedUnit.
constexpr std::string_view kUnitNames[] = {"KT", "MPH", "KPH", ""};
static_assert(std::size(kUnitNames) == setting::SpeedUnit.last + 1);

constexpr int FullScale(int unitsPerDivision) { return unitsPerDivision * kDivisions * kStepsPerUnit; }

int ToDialSteps(float metresPerSecond) {
  const double perHour = metresPerSecond * kSecondsPerHour * UnitOf(ReadSettings(setting::SpeedUnit)).perMetre;
  return static_cast<int>(std::min<double>(FullScale(kUnitsPerDivision.back()), perHour * kStepsPerUnit));
}

int ChooseUnitsPerDivision(int peak) {
  const auto scale = std::ranges::upper_bound(kUnitsPerDivision, peak, {}, FullScale);
  return scale != kUnitsPerDivision.end() ? *scale : kUnitsPerDivision.back();
}

/// `sweep` is degrees from the zero of the scale, at the left.
Point OnScale(Point centre, int radius, double sweep) { return PointOnDial(centre, radius, sweep - 90); }

/// On a plate, behind which the needle passes.
void DrawCentredText(Painter& painter, Point place, int speed) {
  constexpr FontId kFont = FontId::BArial16;
  constexpr int kPlateHeight = 15;
  const std::string text = std::to_string(speed);
  const Rect plate = Rect::At(place, 1, 1).Centred(TextWidth(text, kFont) + 3, kPlateHeight);
  painter.FillRoundedRect(plate, theme::kCornerRadius, theme::kWindow);
  painter.DrawTextCentred(place, text, kFont, colour::Black);
}

void DrawScale(Painter& painter, Point centre, int unitsPerDivision) {
  for (int tick = 0; tick <= kDivisions; ++tick) {
    const int sweep = tick * 180 / kDivisions;
    const bool labelled = tick % 2 == 0;
    const int innerRadius = kRadius - (labelled ? kLongTick : kShortTick);
    painter.DrawLine(OnScale(centre, kRadius, sweep), OnScale(centre, innerRadius, sweep), colour::Green);
    if (labelled) DrawCentredText(painter, OnScale(centre, kRadius - kLabelInset, sweep), tick * unitsPerDivision);
  }
}

void DrawNeedle(Painter& painter, Point centre, double sweep) {
  if (sweep >= 1) painter.DrawArc(centre, kRadius - 1, 180 - sweep, 180, colour::Red, kBandWidth);
  painter.DrawLine(centre, OnScale(centre, kRadius, sweep), kNeedle);
  painter.FillPie(centre, kHubRadius, 0, 180, colour::Green);
}

}  // namespace

SpeedPage::SpeedPage() {
  AddDestinationTitle();
  AddFieldColumns(setting::SpeedPageFields);
  Add<SpeedDial>(kDialArea);
  AddTripOdometer(kOdometerArea);
}

SpeedDial::SpeedDial(Rect bounds) : KitWidget(bounds, Frame::Thin) {
  SetFill(theme::kWindow);
  TakeReading();
}

void SpeedDial::TakeReading() {
  const std::optional<VelocityRecord> velocity = GetVelocityRecord();
  speed_ = velocity ? std::optional(ToDialSteps(velocity->speed)) : std::nullopt;
  if (speed_) peak_ = std::max(*speed_ + kPeakMargin, peak_ - peak_ / kPeakDecayDivisor);
}

void SpeedDial::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  const Point centre{Bounds().Centre().x, Bounds().bottom - kCentreAboveBottom};
  const int unitsPerDivision = ChooseUnitsPerDivision(speed_ ? peak_ : 0);
  painter.DrawArc(centre, kRadius, 0, 180, colour::Grey);
  painter.DrawLine(OnScale(centre, kRadius, 0), OnScale(centre, kRadius, 180), colour::Grey);
  DrawNeedle(painter, centre, 180.0 * speed_.value_or(0) / FullScale(unitsPerDivision));
  DrawScale(painter, centre, unitsPerDivision);
  painter.DrawText(Client().Inset(3, 1).CutTop(TextHeight(FontId::Arial15)),
                   kUnitNames[static_cast<std::size_t>(ReadSettings(setting::SpeedUnit))],
                   {.font = FontId::Arial15, .align = Align::Right});
}

}  // namespace plotvista
