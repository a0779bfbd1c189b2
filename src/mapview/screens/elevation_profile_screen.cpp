#include "mapview/screens/elevation_profile_screen.h"

#include <algorithm>

#include "base/text.h"
#include "core/geodesy/earth_models.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/values/lengths.h"
#include "kit/desktop.h"
#include "mapview/gfx/map_colours.h"
#include "mapview/screens/profile_pane.h"
#include "mapview/view/map_view.h"
#include "shell/screens/wait_box.h"

namespace plotvista {
namespace {

/// Its bottom row is the baseline.
constexpr Rect kGraph{4, 8, 235, 188};
constexpr int kGraphWidth = kGraph.right - kGraph.left - 1;
constexpr int kGraphHeight = kGraph.bottom - kGraph.top;
constexpr int kCentreColumn = (kGraph.left + kGraph.right) / 2;
constexpr int kGridRows = 4;
constexpr int kAxisWidth = 2;
constexpr int kScrollPixels = 5;
constexpr int kMarkerMargin = 8;
/// From the top left corner of a point's mark to the point.
constexpr Point kMarkOffset{4, 6};

constexpr int kLabelRow = kGraph.bottom + 2;
constexpr Rect kScaleBar{kGraph.left, 212, kGraph.right, 228};
constexpr Rect kTitle{kGraph.left, 232, kGraph.right, 250};
constexpr Rect kPanel{0, 252, 239, 319};
constexpr int kPanelLineHeight = 21;
constexpr int kPanelCaptionColumn = 46;
constexpr int kPanelValueColumn = 92;
constexpr Rect kWaitBox{23, 40, 218, 162};

constexpr Colour kAxisColour = SlotColour(1);
constexpr Colour kTerrainColour = SlotColour(5);
constexpr Colour kGuessedTerrainColour = SlotColour(1);
constexpr std::uint32_t kDotted = 0xCCCCCCCC;

/// Above the sea, like the terrain where it stands in for that.
float UnitElevation() {
  const std::optional<FixRecord> fix = GetCurrentFix();
  return fix ? HeightAboveSea({fix->position, fix->height}) : 0;
}

void ShowProfile(ProfileLine line) {
  if (line.points.empty()) return;
  const WaitBox wait(kWaitBox, TextId::Calculating, TextId::PleaseWait);
  TheDesktop().Add<ElevationProfileScreen>(std::move(line));
}

}  // namespace

void ShowRoadProfile(const MapObject& road) {
  ShowProfile(RoadProfileLine(MapWorld::Instance().Set(), road, UnitElevation()));
}
void ShowRouteProfile(int route) { ShowProfile(RouteProfileLine(route)); }
void ShowPathProfile(std::span<const LatLon> path) { ShowProfile(PathProfileLine(path, UnitElevation())); }
void ShowTrackProfile() { ShowProfile(TrackProfileLine()); }

ElevationProfileScreen::ElevationProfileScreen(ProfileLine line)
    : PopupWindow(kScreenRect, Frame::None), profile_(std::move(line), kGraphWidth, UnitElevation()) {}

std::optional<ElevationProfileScreen::Marker> ElevationProfileScreen::PlaceMarker() const {
  const std::optional<FixRecord> fix = GetCurrentFix();
  const bool hasCourse = GetVelocityRecord().value_or(VelocityRecord()).course.has_value();
  const Surface* const unit = &PositionMarker(hasCourse ? 0 : kNoDirectionMarker);
  if (profile_.Line().kind == ProfileLine::Kind::Track) {
    if (!fix || ReadSettings(setting::TrackMode) == TrackMode::Off) return std::nullopt;
    return Marker{{profile_.Length(), profile_.ElevationAt(profile_.Length())}, unit};
  }

  const bool cursor = MapView::Exists() && TheMapView().CursorActive();
  if (!cursor && !fix) return std::nullopt;
  const std::optional<double> distance =
      profile_.DistanceOf(cursor ? TheMapView().GetActiveViewPosition() : fix->position);
  if (!distance) return std::nullopt;
  return Marker{{*distance, profile_.ElevationAt(*distance)}, cursor ? &CursorPicture() : unit};
}

bool ElevationProfileScreen::OnKey(Key key) {
  switch (key) {
    case Key::ZoomIn: profile_.ZoomIn(); break;
    case Key::ZoomOut: profile_.ZoomOut(); break;
    case Key::Left: profile_.Scroll(-kScrollPixels); break;
    case Key::Right: profile_.Scroll(kScrollPixels); break;
    case Key::Menu: return true;
    default: return PopupWindow::OnKey(key);
  }
  terrain_ = profile_.VisibleTerrain();
  return true;
}

int ElevationProfileScreen::ColumnOf(double distance) const {
  const double share = profile_.Span() > 0 ? (distance - profile_.Start()) / profile_.Span() : 0;
  return std::clamp(kGraph.left + kAxisWidth + RoundToPixel(share * kGraphWidth), kGraph.left, kGraph.right);
}

int ElevationProfileScreen::RowOf(float elevation) const {
  const double share = (elevation - profile_.GridBottom()) / (profile_.GridTop() - profile_.GridBottom());
  return kGraph.bottom - std::clamp(RoundToPixel(share * (kGraphHeight + 1)), 0, kGraphHeight);
}

void ElevationProfileScreen::Draw(Painter& painter) {
  PopupWindow::Draw(painter);
  DrawTerrain(painter);
  DrawGrid(painter);
  DrawCentreCursor(painter);
  DrawPointMarks(painter);
  DrawMarker(painter);
  DrawScale(painter);
  DrawPanel(painter);
}

void ElevationProfileScreen::DrawTerrain(Painter& painter) const {
  const int floor = kGraph.bottom - 1;
  std::vector<Point> outline{{ColumnOf(profile_.Start()), floor}};
  for (const auto [distance, elevation] : terrain_) outline.push_back({ColumnOf(distance), RowOf(elevation)});
  // A line without length is flat all the way.
  outline.push_back({kGraph.right, outline.back().y});
  outline.push_back({kGraph.right, floor});
  painter.FillPolygon(outline, profile_.IsComplete() ? kTerrainColour : kGuessedTerrainColour);
}

void ElevationProfileScreen::DrawGrid(Painter& painter) const {
  const std::string top = FormatProfileElevation(profile_.GridTop());
  const Point topLabel{kGraph.left + 2 * kAxisWidth, 0};
  for (int line = 1; line <= kGridRows; ++line) {
    const int row = kGraph.bottom - line * (kGraphHeight / kGridRows);
    const int left = line == kGridRows ? topLabel.x + TextWidth(top, theme::kFont) + kAxisWidth : kGraph.left;
    painter.DrawLine({left, row}, {kGraph.right, row}, {kAxisColour, 1, kDotted});
  }
  const Point axes[] = {kGraph.TopLeft(), {kGraph.left, kGraph.bottom}, {kGraph.right, kGraph.bottom}};
  painter.DrawPolyline(axes, {kAxisColour, kAxisWidth});
  painter.DrawText(topLabel, top, theme::kFont, theme::kText);
  painter.DrawText({kGraph.left, kLabelRow}, FormatProfileElevation(profile_.GridBottom()), theme::kFont, theme::kText);
}

void ElevationProfileScreen::DrawCentreCursor(Painter& painter) const {
  const float elevation = profile_.CentreElevation();
  const Point foot{kCentreColumn + 1, kGraph.bottom - 1};
  const Point triangle[] = {foot + Point{-5, 0}, foot + Point{5, 0}, foot + Point{0, -5}};
  painter.FillPolygon(triangle, colour::Black);
  painter.DrawLine(foot, {foot.x, RowOf(elevation)}, {colour::Black, 1, kDotted});
  const std::string text = FormatProfileElevation(elevation);
  painter.DrawText({foot.x - TextWidth(text, theme::kFont) / 2, kLabelRow}, text, theme::kFont, theme::kText);
}

/// Of points that crowd together, those are marked that get a column of their own, and the last.
void ElevationProfileScreen::DrawPointMarks(Painter& painter) const {
  const std::vector<ProfilePoint>& points = profile_.Line().points;
  int previous = -1;
  for (const ProfilePoint& point : points) {
    if (!point.symbol || !profile_.IsVisible(point.distance)) continue;
    const char glyph = symbol::Waypoint(*point.symbol);
    const std::string_view mark(&glyph, 1);
    const int left = std::clamp(ColumnOf(point.distance) - kMarkOffset.x, ColumnOf(profile_.Start()),
                                kScreenWidth - TextWidth(mark, FontId::Symbols));
    if (left <= previous && &point != &points.back()) continue;
    painter.Unlogged().DrawText({left, RowOf(point.elevation) - kMarkOffset.y}, mark, FontId::Symbols, colour::Black);
    previous = left;
  }
}

void ElevationProfileScreen::DrawMarker(Painter& painter) const {
  if (!marker_ || !profile_.IsVisible(marker_->place.distance)) return;
  const Rect room = kGraph.Inset(kMarkerMargin);
  MapPainter(painter).DrawSymbolBitmap(*marker_->picture,
                                       {std::clamp(ColumnOf(marker_->place.distance), room.left, room.right),
                                        std::clamp(RowOf(marker_->place.elevation), room.top, room.bottom)});
}

void ElevationProfileScreen::DrawScale(Painter& painter) const {
  const std::string span(
      Trim(FormatDistance(static_cast<float>(profile_.Span()), ReadSettings(setting::DistanceUnit))));
  const int row = kScaleBar.Centre().y, gap = TextWidth(span, theme::kFont) / 2 + 4;
  for (const auto& [end, inner] :
       {std::pair{kScaleBar.left, kCentreColumn - gap}, {kScaleBar.right, kCentreColumn + gap}}) {
    painter.DrawLine({end, kScaleBar.top}, {end, kScaleBar.bottom}, SlotColour(2));
    painter.DrawLine({end, row}, {inner, row}, SlotColour(2));
  }
  painter.DrawText(kScaleBar, span, {.align = Align::Centre});
  painter.DrawText(kTitle, profile_.Title(), {});
}

void ElevationProfileScreen::DrawPanel(Painter& painter) const {
  painter.FillRect(kPanel, theme::kButton);
  painter.DrawLine(kPanel.TopLeft(), {kPanel.right, kPanel.top}, theme::kBorder);
  const auto write = [&painter](int line, int left, int right, std::string_view text) {
    const int top = kPanel.top + 2 + line * kPanelLineHeight;
    painter.DrawText({left, top, right, top + kPanelLineHeight - 1}, text, {.font = theme::kBodyFont});
  };
  write(0, kGraph.left, kGraph.right, Text(TextId::Elevation));
  int line = 0;
  for (const auto& [caption, metres] :
       {std::pair{TextId::Min, profile_.Minimum()}, {TextId::Max, profile_.Maximum()}}) {
    write(++line, kPanelCaptionColumn, kPanelValueColumn - 1, Text(caption));
    write(line, kPanelValueColumn, kGraph.right, FormatProfileElevation(metres));
  }
}

}  // namespace plotvista
