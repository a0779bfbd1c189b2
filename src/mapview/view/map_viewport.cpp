#include "mapview/view/map_viewport.h"

#include <cmath>
#include <utility>

namespace plotvista {
namespace {

struct Layout {
  int rows;
  Point viewPoint;
};
constexpr Layout kAboveDataFields{260, {120, 132}};
constexpr Layout kAboveStrip{296, {120, 147}};

constexpr double kDateLine = kWorldWidth / 2;

}  // namespace

Rect MapViewport::Window() const {
  return Rect::At({0, 0}, kScreenWidth, (dataFields_ ? kAboveDataFields : kAboveStrip).rows);
}

Point MapViewport::GetViewPoint() const { return (dataFields_ ? kAboveDataFields : kAboveStrip).viewPoint; }

std::optional<Point> MapViewport::ToScreen(LatLon position) const {
  const Point pixel = world_.GeographicToScreen(position);
  return kMapImageRect.Contains(pixel) ? std::optional(pixel - source_) : std::nullopt;
}

void MapViewport::PositionMapWindow(LatLon position) {
  const std::optional<Point> screen = ToScreen(position);
  if (!screen || !IsDrawnAt(source_ + *screen - GetViewPoint())) return Recentre(position);
  source_ = source_ + *screen - GetViewPoint();
}

void MapViewport::MoveMapWindowSource(Point pixels) {
  source_ = source_ + pixels;
  // The image has nothing beyond the date line.
  const MapPoint centre = world_.View().ScreenToWorld(ScreenToImage(GetViewPoint()));
  if (!IsDrawnAt(source_) || std::abs(centre.x) > kDateLine) Recentre(ToPosition(centre));
}

void MapViewport::RotateViewAboutPoint(double degrees, LatLon centre) {
  world_.RotateViewAbout(degrees - ToDegrees(world_.View().Rotation()), world_.GetViewCentrePixel());
  Recentre(centre);
}

void MapViewport::ZoomOneLevel(Zoom direction, LatLon centre) {
  Recentre(centre);  // First, so that the new scale is that of this latitude.
  world_.ZoomOneLevel(direction, centre);
  Recentre(centre);
}

void MapViewport::Recentre(LatLon position) {
  world_.SetViewCentre(position);
  source_ = world_.GeographicToScreen(position) - GetViewPoint();
  stale_ = true;
}

void MapViewport::RedrawMapImage(ImageExtent extent) {
  if (std::exchange(stale_, false)) {
    world_.UpdateLayerVisibility();
    image_.RebuildMapImage(extent);
  }
  image_.DrawMapOverlays();
}

}  // namespace plotvista
