#include <algorithm>
#include <cmath>

#include "mapview/world/map_world.h"

namespace plotvista {
namespace {

constexpr double kBoxMargin = 0.05;
constexpr double kBoxZoomStep = 1.1;
/// In degrees.
constexpr double kShortestEdge = 1e-6;

bool Coincide(MapPoint a, MapPoint b) {
  return std::abs(a.x - b.x) < kShortestEdge && std::abs(a.y - b.y) < kShortestEdge;
}

/// A scale beyond the last level counts as that level, or the zoom keys would have no level to step from.
int LevelForScale(double scale) {
  const int level = ScaleLevels::FindLevel(scale);
  return level == ScaleLevels::kBeyondLastLevel ? ScaleLevels::kLastLevel : level;
}

}  // namespace

void MapWorld::ShowInitialView() {
  if (set_.view.initialView) ShowWorldRect(*set_.view.initialView);
  ScaleToLevel(LevelForScale(view_.GetMapScale()), view_.ScreenToWorld(kMapImageCentre));
  view_.ApplyLatitudeAspect(kMapImageCentre);
  SyncZoomLevelToScale();
  RefreshReliefView();
}

void MapWorld::SetViewCentre(LatLon position) {
  const MapPoint centre = ToMapPoint(position);
  ShowWorldBoxAround({centre, centre});
  // The image's middle lies between four pixels. From there, rounding would shift the map at every centring.
  view_.OffsetWorld(centre - view_.ScreenToWorld(kMapImageCentre));
  RefreshReliefView();
  viewCentre_ = position;
  viewCentrePixel_ = GeographicToScreen(position);
}

void MapWorld::ShowWorldBoxAround(const MapRect& box) {
  const MapPoint margin = (box.max - box.min) * kBoxMargin;
  if (const auto shape = view_.ZoomToWorldBox(kMapImageRect, {box.min - margin, box.max + margin}, kBoxZoomStep)) {
    ShowParallelogram(*shape);
  }
  FinishViewChange();
}

bool MapWorld::ShowWorldRect(const MapRect& rect) {
  if (rect.min == rect.max) return false;
  const MapRect shown = view_.ScreenRectToWorldBox(kMapImageRect);
  const MapPoint shownSize = shown.max - shown.min;
  const MapPoint size = rect.max - rect.min;
  const double factor = AllowedScaleFactor(std::max(std::abs(size.x) / shownSize.x, std::abs(size.y) / shownSize.y));
  view_.OffsetWorld(CentreOf(rect) - shownSize * (factor / 2) - shown.min);
  return view_.ScaleBy(1 / factor);
}

void MapWorld::RotateViewAbout(double degrees, Point pixel) { view_.RotateAbout(pixel, ToRadians(degrees)); }

int MapWorld::SyncZoomLevelToScale() {
  levels_.SetCurrentLevel(LevelForScale(view_.GetMapScale()));
  return GetZoomLevel();
}

void MapWorld::ZoomOneLevel(Zoom direction, LatLon anchor) {
  const int level = GetZoomLevel() + (direction == Zoom::In ? -1 : 1);
  if (level >= 1 && level <= ScaleLevels::kLastLevel) {
    ScaleToLevel(level, ToMapPoint(anchor));
  } else {
    view_.OffsetWorld(ToMapPoint(anchor) - view_.ScreenRectToParallelogram(kMapImageRect).Centre());
  }
  FinishViewChange();
  UpdateLayerVisibility();
}

void MapWorld::ScaleToLevel(int level, MapPoint centre) {
  const double factor = ScaleLevels::GetZoomLevelScale(level) / view_.GetMapScale();
  ShowParallelogram(view_.ScreenRectToParallelogram(kMapImageRect).ScaleParallelogram(factor).CentredOn(centre));
  levels_.SetCurrentLevel(level);
}

void MapWorld::ShowParallelogram(const ViewParallelogram& shape) {
  if (Coincide(shape.topLeft, shape.topRight) || Coincide(shape.topLeft, shape.bottomLeft)) return;
  const ViewParallelogram shown = view_.ScreenRectToParallelogram(kMapImageRect);
  const double factor = AllowedScaleFactor(shape.MatchParallelogramAspect(shown).LeftLength() / shown.LeftLength());
  view_.OffsetWorld(shown.ScaleParallelogram(factor).CentredOn(shape.Centre()).topLeft - shown.topLeft);
  view_.ScaleBy(1 / factor);
}

double MapWorld::AllowedScaleFactor(double factor) const {
  const double scale = view_.GetMapScale();
  return std::clamp(factor, ScaleLevels::kSmallestScale / scale, ScaleLevels::kLargestScale / scale);
}

void MapWorld::FinishViewChange() {
  view_.ApplyLatitudeAspect(kMapImageCentre);
  RefreshReliefView();
}

void MapWorld::RefreshReliefView() {
  if (relief_) relief_->PrepareForZoom(view_, GetZoomLevel());
}

}  // namespace plotvista
