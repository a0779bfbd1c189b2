#include "navscreens/pages/sat_status_page.h"

#include <algorithm>

#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "mapview/view/map_view.h"
#include "navscreens/pages/instrument_drawing.h"
#include "navscreens/pages/shown_satellites.h"
#include "platform/power.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr Point kZenith{119, 91};
constexpr int kHorizonRadius = 75;
constexpr int kLetterRadius = 9;
constexpr int kSatelliteBoxHeight = 16;
constexpr Rect kDimensionArea{190, 5, 234, 28};

constexpr Rect kBarGrid{2, 180, 236, 228};
constexpr int kGridPitch = 16;
constexpr int kFirstBarX = 11;
constexpr int kBarPitch = 16;
constexpr int kBarWidth = 10;
constexpr int kPixelsPerLevel = 4;
constexpr int kTallestBar = 50;
/// The digits of a PRN stand below each other there.
constexpr int kDigitRowsHeight = 36;

constexpr Rect kPowerBox{2, 268, 236, 316};
constexpr FontId kPowerFont = FontId::BArial16;
constexpr Rect kWidestGauge{116, 282, 215, 302};
constexpr Rect kBatteryTerminal{215, 290, 219, 296};
constexpr int kLowBatteryPermille = 100;

void DrawSky(Painter painter) {
  painter.DrawCircle(kZenith, kHorizonRadius, colour::Black);
  painter.DrawCircle(kZenith, kHorizonRadius / 2, colour::Black);
  for (int azimuth = 0; azimuth < 360; azimuth += 90) {
    const Point onHorizon = PointOnDial(kZenith, kHorizonRadius, azimuth);
    painter.FillCircle(onHorizon, kLetterRadius, theme::kWindow);
    painter.DrawTextCentred(onHorizon, *CardinalLetter(azimuth), FontId::ComicSans16, colour::Green);
  }
}

void PlotSatellite(Painter painter, const ShownSatellite& satellite) {
  constexpr FontId kFont = FontId::BArial16;
  const int radius = (90 - std::clamp(satellite.view.elevation, 0, 90)) * kHorizonRadius / 90;
  const Point place = PointOnDial(kZenith, radius, satellite.view.azimuth);
  const Rect box = Rect::At(place, 1, 1).Centred(TextWidth(satellite.label, kFont) + 3, kSatelliteBoxHeight + 1);
  const Colour ink = satellite.sbas ? colour::Red : colour::Blue;
  painter.FillRoundedRect(box.Inset(-1), theme::kCornerRadius + 1, satellite.usable ? colour::White : ink);
  painter.FillRoundedRect(box, theme::kCornerRadius, satellite.usable ? ink : colour::White);
  painter.DrawTextCentred(place, satellite.label, kFont, satellite.usable ? colour::White : ink);
}

void DrawBarGrid(Painter& painter) {
  for (int y = kBarGrid.top; y <= kBarGrid.bottom; y += kGridPitch) {
    painter.DrawLine({kBarGrid.left, y}, {kBarGrid.right, y}, colour::Black);
  }
}

void DrawSignalBar(Painter painter, int x, const ShownSatellite& satellite) {
  if (satellite.level > 0) {
    const int height = satellite.level == kTopSignalLevel ? kTallestBar : satellite.level * kPixelsPerLevel;
    const Rect bar{x, kBarGrid.bottom - height, x + kBarWidth - 1, kBarGrid.bottom};
    painter.FillRect(bar, satellite.hasOrbit ? colour::Blue : theme::kWindow);
    painter.DrawRect(bar, colour::Blue);
  }
  const Rect digits = Rect::At({x + 1, kBarGrid.bottom + 3}, kBarWidth, kDigitRowsHeight);
  const int count = static_cast<int>(satellite.label.size());
  for (int row = 0; row < count; ++row) {
    painter.DrawTextCentred(digits.Row(row, count).Centre(), satellite.label.substr(row, 1), FontId::BArial15,
                            colour::Blue);
  }
}

/// "2D" or "3D" while the receiver has a position that can be trusted.
std::string_view DimensionText() {
  constexpr double kOldSeconds = 15;
  constexpr float kPoorPdop = 10;
  const std::optional<FixRecord> fix = GetRecentFix(0);
  if (!fix || !HasStatus({Status::GpsTimeKnown, Status::PositionAvailable})) return {};
  if (HasStatus(Status::SimulatorRunning)) return {};
  if (fix->mode == FixMode::TwoD) return Text(TextId::Fix2d);
  if (GetGpsTime() - fix->time > kOldSeconds && fix->pdop >= kPoorPdop) return {};
  return Text(TextId::Fix3d);
}

void DrawBatteryGauge(Painter& painter, Rect gauge, int permille) {
  const int percent = permille / 10;
  const Rect charge{gauge.left, gauge.top, gauge.left + percent * (gauge.right - gauge.left) / 100, gauge.bottom};
  painter.FillRect(charge, permille < kLowBatteryPermille ? colour::Red : colour::Green);
  for (const Rect outline : {charge, gauge, kBatteryTerminal}) painter.DrawRect(outline, colour::Black);
}

void DrawPowerBox(Painter& painter) {
  constexpr int kMargin = 6;
  const PowerStatus power = Power::Instance().Status();
  const std::string_view text = Text(power.externalPower ? TextId::PowerExternal : TextId::Power);
  const Rect room = kPowerBox.Inset(kMargin);
  painter.FillRect(kPowerBox, colour::White);
  painter.DrawRect(kPowerBox, colour::Black);
  painter.DrawText(room, text, {.font = kPowerFont});
  if (power.externalPower) return;
  Rect gauge = kWidestGauge;
  gauge.left = std::max(gauge.left, room.left + TextWidth(text, kPowerFont) + kMargin);
  DrawBatteryGauge(painter, gauge, power.batteryPermille);
}

}  // namespace

SatStatusPage::SatStatusPage()
    : NavigationPage(ScreenKind::SatelliteStatusPage), waitingForGpsTime_(!HasStatus(Status::GpsTimeKnown)) {}

void SatStatusPage::Draw(Painter& painter) {
  NavigationPage::Draw(painter);
  DrawSky(painter);
  DrawBarGrid(painter);
  int x = kFirstBarX;
  for (const ShownSatellite& satellite : ListShownSatellites()) {
    if (satellite.plotted) PlotSatellite(painter.Unlogged(), satellite);  // Neighbours in the sky may overlap.
    DrawSignalBar(painter, x, satellite);
    x += kBarPitch;
  }
  painter.DrawText(kDimensionArea, DimensionText(), {.font = FontId::ComicSans16, .align = Align::Right});
  DrawPowerBox(painter);
}

void SatStatusPage::OnRefresh() {
  if (!waitingForGpsTime_ || !HasStatus(Status::GpsTimeKnown)) return;
  waitingForGpsTime_ = false;
  if (MapView::Exists()) TheMapView().FollowPosition();
}

}  // namespace plotvista
