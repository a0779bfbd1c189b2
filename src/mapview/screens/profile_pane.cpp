#include "mapview/screens/profile_pane.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "core/geodesy/earth_models.h"
#include "core/store/settings.h"
#include "core/values/lengths.h"
#include "mapview/gfx/map_colours.h"
#include "mapview/overlays/terrain_marker.h"
#include "mapview/screens/map_widget.h"

namespace plotvista {
namespace {

/// The scale starts and ends at multiples of so many metres.
constexpr int kScaleStep = 20;
constexpr int kGridRows = 4;
constexpr Pen kGridPen{theme::kRule, 1, 0xEEEEEEEE};
constexpr Colour kTerrainColour = SlotColour(5);
constexpr Colour kGuessedTerrainColour = SlotColour(1);
constexpr MapTextStyle kElevationStyle{.colour = SlotColour(7), .backing = TextBacking::Halo};
constexpr int kMarkerSize = 6;

}  // namespace

std::string FormatProfileElevation(float metres) {
  std::string text = FormatAltitude(metres);
  if (ReadSettings(setting::AltitudeUnit) != AltitudeUnit::Metres) text.back() = 'f';
  return std::string(Trim(text));
}

ProfilePane::ProfilePane() : KitWidget(kMapPaneRect) { SetFill(theme::kWindow); }

void ProfilePane::SampleProfile(MapPaneMode kind) {
  MapView& view = TheMapView();
  const Point unit = view.ActivePixel();
  across_ = kind == MapPaneMode::HorizontalProfile;
  unitColumn_ = across_ ? std::clamp(unit.x, 0, Bounds().Width() - 1) : 0;
  unitElevation_ = static_cast<int>(HeightAboveSea(view.Unit().Position()));

  samples_.clear();
  complete_ = true;
  for (int column = 0; column < Bounds().Width(); ++column) {
    const Point pixel =
        across_ ? Point{column, unit.y - kTerrainMarkerHeight} : Point{unit.x, std::max(unit.y - column, 0)};
    const std::optional<float> elevation = ReliefElevationAtPixel(view.World(), view.Viewport().ScreenToImage(pixel));
    complete_ = complete_ && elevation;
    samples_.push_back(elevation ? static_cast<int>(*elevation) : samples_.empty() ? unitElevation_ : samples_.back());
  }

  const auto [lowest, highest] = std::ranges::minmax(samples_);
  highest_ = highest;
  scaleTop_ = (std::max(highest_, unitElevation_) / kScaleStep + 1) * kScaleStep;
  scaleBottom_ = std::min(lowest, unitElevation_) / kScaleStep * kScaleStep;
}

int ProfilePane::RowOf(int elevation) const {
  const double share = static_cast<double>(elevation - scaleBottom_) / (scaleTop_ - scaleBottom_);
  return std::clamp(Bounds().bottom - RoundToPixel(share * Bounds().Height()), Bounds().top, Bounds().bottom);
}

void ProfilePane::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  DrawGrid(painter);
  DrawTerrain(painter);
  DrawUnit(painter);
}

void ProfilePane::DrawGrid(Painter& painter) const {
  const Rect pane = Bounds();
  for (int row = 0; row <= kGridRows; ++row) {
    const int y = pane.bottom - (pane.Height() - 1) / kGridRows * row;
    painter.DrawLine({pane.left, y}, {pane.right, y}, row == 0 ? Pen(colour::Black) : kGridPen);
  }
}

void ProfilePane::DrawTerrain(Painter& painter) const {
  int x = Bounds().left;
  for (const int sample : samples_) {
    painter.FillRect({x, RowOf(sample), x, Bounds().bottom - 1}, complete_ ? kTerrainColour : kGuessedTerrainColour);
    ++x;
  }
}

void ProfilePane::DrawUnit(Painter& painter) const {
  const Rect pane = Bounds();
  const Point at{pane.left + unitColumn_,
                 std::clamp(RowOf(unitElevation_), pane.top + kMarkerSize, pane.bottom - kMarkerSize + 1)};
  const Point up[] = {at + Point{-4, 1}, at + Point{4, 1}, at + Point{0, -kMarkerSize}};
  const Point right[] = {at + Point{-1, -4}, at + Point{-1, 4}, at + Point{kMarkerSize, 0}};
  painter.FillPolygon(across_ ? up : right, colour::Black);

  const int top = std::clamp(at.y - kMarkerSize, pane.top + 1, pane.bottom - TextHeight(kElevationStyle.font));
  MapPainter(painter).DrawText({at.x + kMarkerSize + 2, top},
                               FormatProfileElevation(static_cast<float>(unitElevation_)), kElevationStyle);
}

}  // namespace plotvista
