#include "mapview/screens/map_widget.h"

#include <algorithm>

#include "core/geodesy/great_circle.h"
#include "core/store/settings.h"
#include "core/values/headings.h"
#include "core/values/lengths.h"
#include "kit/desktop.h"
#include "mapview/view/scale_bar.h"

namespace plotvista {
namespace {

struct PanKey {
  Key key;
  Point direction;
};
constexpr PanKey kPanKeys[] = {
    {Key::Left, {-1, 0}},  {Key::Right, {1, 0}}, {Key::Up, {0, -1}},     {Key::Down, {0, 1}},
    {Key::Home, {-1, -1}}, {Key::End, {-1, 1}},  {Key::PageUp, {1, -1}}, {Key::PageDown, {1, 1}},
};

constexpr Rect kStrip{0, 296, 239, 319};
constexpr int kBesideScaleBar = 96;
/// A longer text takes the place of the scale bar.
constexpr std::size_t kLongestTextBesideScaleBar = 11;

/// The cursor gathers speed while a key is held.
int CursorStep() {
  constexpr int kPixels[] = {1, 4, 8};
  return kPixels[std::clamp<int>(TheDesktop().Keys().KeyRepeatCount(), 1, std::ssize(kPixels)) - 1];
}

}  // namespace

MapWidget::MapWidget() : KitWidget(kScreenRect) {
  SetFocusable(true);
  view_.Update();
}

bool MapWidget::OnKey(Key key) {
  if (key == Key::ZoomIn || key == Key::ZoomOut) {
    view_.ApplyZoomStep(key == Key::ZoomIn ? Zoom::In : Zoom::Out);
    Updated();
    return true;
  }
  const auto pan = std::ranges::find(kPanKeys, key, &PanKey::key);
  if (pan == std::end(kPanKeys)) return false;
  const int step = CursorStep();
  view_.MoveCursor({pan->direction.x * step, pan->direction.y * step});
  CursorMoved();
  return true;
}

bool MapWidget::OnTap(Point point) {
  view_.SetMapCursorPixel(point);
  CursorMoved();
  return true;
}

void MapWidget::OnRenew() {
  view_.Update();
  Updated();
}

void MapWidget::CursorMoved() {
  if (onCursorMoved) onCursorMoved();
  Updated();
}

void MapWidget::Updated() {
  if (onUpdate) onUpdate();
}

void MapWidget::Draw(Painter& painter) {
  view_.Draw(painter);
  view_.Viewport().HasDataFields() ? UpdateScaleAndPanes(painter) : DrawCursorStrip(painter);
}

void MapWidget::UpdateScaleAndPanes(Painter& painter) const {
  Rect pane = view_.Viewport().Window().CutBottom(kScaleBarHeight);
  const Rect bar = pane.CutLeft(kScaleBarWidth + 2);
  painter.FillRect(bar, theme::kWindow);
  DrawScaleBar(painter, bar.TopLeft(), view_.World());
  if (scaleNote_.empty()) return;
  painter.FillRect(pane, theme::kWindow);
  painter.DrawText(pane.Inset(4, 0), scaleNote_, {.font = map_font::Label});
}

void MapWidget::DrawCursorStrip(Painter& painter) const {
  painter.FillRect(kStrip, theme::kWindow);
  painter.DrawRect(kStrip, theme::kBorder);
  const std::string found = view_.Info().Text();
  Rect room = kStrip.Inset(3, 1);
  if (found.size() <= kLongestTextBesideScaleBar) {
    DrawScaleBar(painter, kScaleBarInStrip, view_.World());
    room.left = kBesideScaleBar;
  }
  painter.DrawText(room, found.empty() && view_.CursorActive() ? FormatLegText() : found, {});
}

std::string FormatLegText() {
  const LatLon start = TheMapView().GetReferencePosition();
  const RouteLeg leg = ComputeDistanceBearing(start, TheMapView().GetActiveViewPosition());
  return FormatHeading(leg.initialCourse, GetMagneticVariation(start)) + "   " +
         FormatDistance(leg.length, ReadSettings(setting::DistanceUnit));
}

}  // namespace plotvista
