#include "mapview/view/map_view.h"

#include <algorithm>
#include <cmath>

#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "kit/desktop.h"
#include "mapstore/icons/icon_sets.h"
#include "mapview/overlays/route_overlay.h"
#include "mapview/overlays/terrain_marker.h"
#include "mapview/overlays/track_overlay.h"
#include "mapview/relief/relief_layer.h"
#include "mapview/view/map_plugins.h"
#include "mapview/view/scale_bar.h"

namespace plotvista {
namespace {

constexpr Point kNorthArrowCentre{232, 8};
constexpr int kMarkerMargin = 8;

/// Keeps most of the cursor in sight, and off the scale bar.
Rect CursorBounds(const MapViewport& viewport) {
  constexpr Point kTopLeftMargin{6, 7};
  constexpr Point kBottomRightMargin{2, 6};
  const Rect window = viewport.Window();
  const int bottom = viewport.HasDataFields() ? window.bottom + 1 - kScaleBarHeight : window.bottom;
  return {window.left + kTopLeftMargin.x, window.top + kTopLeftMargin.y, window.right - kBottomRightMargin.x,
          bottom - kBottomRightMargin.y};
}

Point ClampToCursorBounds(Point point, Rect rect) {
  return {std::clamp(point.x, rect.left, rect.right), std::clamp(point.y, rect.top, rect.bottom)};
}

/// False for a move that leads further into a polar cap.
bool PanStaysInLimits(LatLon from, LatLon to) {
  constexpr double kRounding = 1e-12;  // A move along a parallel is always allowed.
  return std::abs(to.latitude) < ToRadians(kPolarLatitude) ||
         std::abs(to.latitude) <= std::abs(from.latitude) + kRounding;
}

}  // namespace

void MapView::StoreLink::RequestMapRedraw(Flags<MapChange> changes) {
  if (changes.Has(MapChange::Content)) view_.requests_.Add(MapRequest::Content);
  if (changes.Has(MapChange::OverlayGeometry)) view_.requests_.Add(MapRequest::OverlayGeometry);
}

MapView::MapView(std::unique_ptr<MapWorld> world)
    : world_(std::move(world)), viewport_(*world_), unit_(world_->ScreenToGeographic(kMapImageCentre)) {
  AddOverlays();
  StepToZoomLevel(ReadSettings(setting::ZoomLevel));
  requests_.Add(MapRequest::Content);
}

void MapView::AddOverlays() {
  MapImage& image = viewport_.Image();
  image.SetOverlay(OverlayLayer::Raster, [](MapPainter& painter, const MapWorld& world) {
    if (TheMapPlugins().drawRasterOverlay) TheMapPlugins().drawRasterOverlay(painter, world);
  });
  image.SetOverlay(OverlayLayer::Track, DrawTrackHistory);
  image.SetOverlay(OverlayLayer::Route, [this](MapPainter& painter, const MapWorld& world) {
    lines_.route ? DrawRouteLines(painter, world, *lines_.route) : DrawNavigationLines(painter, world, icons_);
  });
  image.SetOverlay(OverlayLayer::Waypoints, [this](MapPainter& painter, const MapWorld& world) {
    DrawWaypointIcons(painter, world, icons_, lines_.route ? lines_.route : GetActiveRoute());
  });
  image.SetOverlay(OverlayLayer::Path, [this](MapPainter& painter, const MapWorld& world) {
    DrawPathOverlay(painter, world, icons_, lines_.path);
  });
  image.SetOverlay(OverlayLayer::TerrainMarker, [this](MapPainter& painter, const MapWorld& world) {
    if (!lines_.route) DrawTerrainMarker(painter, world, unit_.Position().latLon);
  });
  image.SetOverlay(OverlayLayer::JobFeatures, [this](MapPainter& painter, const MapWorld& world) {
    if (TheMapPlugins().drawJobFeatures) TheMapPlugins().drawJobFeatures(painter, world, icons_);
  });
}

MapOrientation MapView::Orientation() const {
  return lines_.route ? MapOrientation::NorthUp : ReadSettings(setting::MapOrientation);
}

void MapView::Update() {
  if (unit_.UpdatePositionView(Orientation(), CursorActive())) {
    viewport_.RotateViewAboutPoint(unit_.Rotation(), GetActiveViewPosition());
    CentreOnActivePosition();
  }
  RedrawMapStep();
}

void MapView::ReadMapsAgain() {
  world_->Set().databases->ResetReadState();
  world_->SetRelief(ReliefLayer::Open(world_->Set().mainProfile));
  requests_.Add(MapRequest::Content);
}

void MapView::RedrawMapStep() {
  // Taken before the drawing, so that a request which arrives meanwhile gets a drawing of its own.
  const MapRequests requests = requests_.Take();
  if (requests.Has(MapRequest::Content)) viewport_.Invalidate();

  const bool dataFields = ReadSettings(setting::MapDataFieldsShown);
  const bool moved = requests.Has(MapRequest::OverlayGeometry) || dataFields != viewport_.HasDataFields();
  viewport_.ResizeMapWindow(dataFields);
  if (moved || (!cursor_ && !unit_.IsPolar())) CentreOnActivePosition();

  const bool trackUp = !cursor_ && Orientation() == MapOrientation::TrackUp;
  viewport_.RedrawMapImage(trackUp ? ImageExtent::Narrow : ImageExtent::Full);
  info_ = cursor_ ? InspectUnderCursor(*world_, viewport_.ScreenToImage(cursor_->pixel), info_.profileObject)
                  : InspectAhead(*world_, unit_.PointOfAttention(), info_.profileObject);
}

void MapView::Draw(Painter& screen) {
  if (!requests_.GetMapRedrawRequests().Empty()) RedrawMapStep();
  viewport_.RedrawMapWindow(screen);

  MapPainter painter(screen.Clipped(viewport_.Window()));
  const std::optional<Point> marker = viewport_.ToScreen(unit_.Position().latLon);
  if (marker && viewport_.Window().Inset(kMarkerMargin).Contains(*marker)) {
    painter.DrawSymbolBitmap(PositionMarker(unit_.MarkerSymbol()), *marker);
  }
  if (Orientation() != MapOrientation::NorthUp) {
    painter.DrawSymbolBitmap(NorthArrow(static_cast<int>(unit_.Rotation())), kNorthArrowCentre);
  }
  if (cursor_) painter.DrawSymbolBitmap(CursorPicture(), cursor_->pixel);
}

void MapView::ShowLoadingText() const {
  const std::string_view text = Text(TextId::Loading);
  const Point corner =
      viewport_.HasDataFields() ? viewport_.Window().CutBottom(kScaleBarHeight).TopLeft() : kScaleBarInStrip;
  const int width = std::max(TextWidth(text, map_font::Label), kScaleBarWidth + 2);
  TheDesktop().TheScreenDriver().DrawOver(Rect::At(corner, width, kScaleBarHeight), [&](Painter& painter) {
    painter.FillRect(painter.Clip(), colour::White);
    painter.DrawText(corner, text, map_font::Label, colour::Black);
  });
}

Point MapView::ActivePixel() const {
  if (cursor_) return cursor_->pixel;
  return viewport_.ToScreen(unit_.Position().latLon).value_or(viewport_.GetViewPoint());
}

void MapView::CentreOnActivePosition() {
  viewport_.PositionMapWindow(GetActiveViewPosition());
  if (cursor_) cursor_->pixel = viewport_.GetViewPoint();
}

void MapView::FollowPosition() {
  cursor_.reset();
  reference_.reset();
  requests_.Add(MapRequest::OverlayGeometry);
  Update();
}

void MapView::EnterCursorView(LatLon position) {
  info_ = {};
  cursor_ = {position, viewport_.GetViewPoint()};
  requests_.Add(MapRequest::OverlayGeometry);
  Update();
}

void MapView::UpdateCursorView(Point screen) {
  if (!cursor_) info_ = {};
  cursor_ = {viewport_.PositionAt(screen), screen};
  RedrawMapStep();
}

void MapView::SetMapCursorPixel(Point screen) {
  const Point pixel = ClampToCursorBounds(screen, CursorBounds(viewport_));
  // The widest views show the blank beyond a pole.
  if (std::abs(viewport_.PositionAt(pixel).latitude) < kHalfPi) UpdateCursorView(pixel);
}

void MapView::MoveCursor(Point pixels) {
  const Rect bounds = CursorBounds(viewport_);
  const Point from = ClampToCursorBounds(ActivePixel(), bounds);
  const Point to = from + pixels;
  if (!PanStaysInLimits(viewport_.PositionAt(from), viewport_.PositionAt(to))) return;
  if (bounds.Contains(to)) return UpdateCursorView(to);
  viewport_.MoveMapWindowSource(pixels);
  UpdateCursorView(from);
}

void MapView::SetZoomLevel(int level) {
  StepToZoomLevel(level);
  RedrawMapStep();
}

void MapView::StepToZoomLevel(int level) {
  CentreOnActivePosition();
  const int steps = std::clamp(level, 1, ScaleLevels::kLastLevel) - world_->SyncZoomLevelToScale();
  for (int step = 0; step < std::abs(steps); ++step) {
    viewport_.ZoomOneLevel(steps < 0 ? Zoom::In : Zoom::Out, GetActiveViewPosition());
  }
  if (borrowers_ == 0) WriteSettings(setting::ZoomLevel, GetZoomLevel());
}

void MapView::SetScreenLines(ScreenLines lines) {
  lines_ = std::move(lines);
  requests_.Add(MapRequest::OverlayPass);
  Update();
}

MapView::State MapView::SaveView() {
  ++borrowers_;
  return {cursor_ ? std::optional(cursor_->position) : std::nullopt, reference_, GetZoomLevel()};
}

void MapView::RestoreView(const State& state) {
  --borrowers_;
  lines_ = {};
  reference_ = state.reference;
  cursor_.reset();
  if (state.cursor) cursor_ = {*state.cursor, viewport_.GetViewPoint()};
  StepToZoomLevel(state.zoomLevel);
  Update();
}

Result<std::unique_ptr<MapView>> OpenMapView() {
  OpenIconSetFile(IconSetKind::Waypoints, ReadSettings(setting::WaypointIconSet));  // Else the built-in symbols serve.
  Result<std::unique_ptr<MapWorld>> world = CreateMapWorld();
  if (!world) return world.Error();
  (*world)->SetRelief(ReliefLayer::Open((*world)->Set().mainProfile));
  return std::make_unique<MapView>(std::move(*world));
}

void SetInitialMapZoom() { WriteSettings(setting::ZoomLevel, (ScaleLevels::kLastLevel + 1) / 2); }

}  // namespace plotvista
