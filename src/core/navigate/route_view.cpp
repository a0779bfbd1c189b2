#include "core/navigate/route_view.h"

#include <algorithm>

#include "base/angles.h"
#include "core/geodesy/great_circle.h"
#include "core/store/route_store.h"
#include "core/store/waypoint_store.h"

namespace plotvista {
namespace {

/// May span the meridian of 180 degrees.
struct Box {
  LatLon southWest;
  LatLon northEast;

  void Include(LatLon point) {
    southWest.latitude = std::min(southWest.latitude, point.latitude);
    northEast.latitude = std::max(northEast.latitude, point.latitude);
    if (WrapToPi(point.longitude - southWest.longitude) < 0) southWest.longitude = point.longitude;
    if (WrapToPi(point.longitude - northEast.longitude) > 0) northEast.longitude = point.longitude;
  }
};

std::optional<Box> BoxAround(const RouteRecord& route) {
  std::optional<Box> box;
  for (const RoutePointRef& point : route.points) {
    const auto waypoint = GetWaypoint(point.slot);
    if (!waypoint) continue;
    if (!box) box = Box{waypoint->position, waypoint->position};
    box->Include(waypoint->position);
  }
  return box;
}

/// A quarter of the side that fills the map's window first.
float ScaleFor(const Box& box) {
  constexpr float kWindowHeight = 259;
  constexpr float kWindowWidth = 239;
  const LatLon corner = box.southWest;
  const float height = ComputeDistanceBearing(corner, {box.northEast.latitude, corner.longitude}).length;
  const float width = ComputeDistanceBearing(corner, {corner.latitude, box.northEast.longitude}).length;
  return (height / kWindowHeight > width / kWindowWidth ? height : width) / 4;
}

}  // namespace

std::optional<RouteView> FitPointsInView(int route, const std::function<int(double)>& findZoomLevelForScale,
                                         int coarsestLevel) {
  const auto record = GetRoute(route);
  const auto box = record ? BoxAround(*record) : std::nullopt;
  if (!box) return std::nullopt;
  const LatLon centre{(box->southWest.latitude + box->northEast.latitude) / 2,
                      InterpolateAngle(box->southWest.longitude, box->northEast.longitude, 0.5)};
  // The nearest level may be too close, so go one further out.
  const int nearest = findZoomLevelForScale(ScaleFor(*box));
  return RouteView{centre, nearest < 0 ? coarsestLevel : std::min(nearest + 1, coarsestLevel)};
}

}  // namespace plotvista
