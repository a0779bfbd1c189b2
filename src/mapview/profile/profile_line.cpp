#include "mapview/profile/profile_line.h"

#include <algorithm>

#include "core/coords/coordinate_system.h"
#include "core/store/fix_store.h"
#include "core/store/route_store.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "mapstore/vector/shape_readers.h"
#include "mapview/art/map_art.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::size_t kMostSteps = 80;
constexpr std::size_t kLongestRoadTitle = 15;

/// Measures the line along all of its points, then thins it. The lowest and the highest stay.
ProfileLine MakeLine(ProfileLine::Kind kind, std::string_view title, std::vector<ProfilePoint> points) {
  ProfileLine line{kind, std::string(title)};
  const std::size_t step = ChooseSampleStep(points.size());
  const auto [lowest, highest] = std::ranges::minmax_element(points, {}, &ProfilePoint::elevation);
  for (std::size_t i = 0; i < points.size(); ++i) {
    if (i > 0) {
      points[i].distance =
          points[i - 1].distance + ComputeDistanceBearing(points[i - 1].position, points[i].position).length;
    }
    const bool isExtreme = &points[i] == &*lowest || &points[i] == &*highest;
    if (i % step == 0 || isExtreme || i + 1 == points.size()) line.points.push_back(points[i]);
  }
  return line;
}

/// With its height in the display datum, as the unit's own is shown beside it.
ProfilePoint StoredPoint(const GeodeticPosition& place) {
  return {.position = place.latLon, .elevation = ToDisplayDatum(place).height};
}

ProfilePoint RecordedPoint(LatLon position, float height, WeekTime time) {
  ProfilePoint point = StoredPoint({position, height});
  point.time = time;
  return point;
}

}  // namespace

std::size_t ChooseSampleStep(std::size_t points) { return points <= kMostSteps ? 1 : points / kMostSteps + 1; }

ProfileLine RoadProfileLine(MapSet& set, const MapObject& road, float elevation) {
  std::vector<ProfilePoint> points;
  const std::unique_ptr<FeatureReader> feature = set.databases->ReadFeature(road.address);
  if (feature && feature->Kind() == GeometryKind::Line) {
    for (const UnitPoint vertex : feature->As<LineFeatureReader>().Points()) {
      points.push_back({.position = ToPosition(feature->Frame().ToMap(vertex)), .elevation = elevation});
    }
  }
  return MakeLine(ProfileLine::Kind::Road, road.name.substr(0, kLongestRoadTitle), std::move(points));
}

ProfileLine RouteProfileLine(int route) {
  std::vector<ProfilePoint> points;
  const auto append = [&points](RoutePointRef point) {
    if (const std::optional<WaypointRecord> waypoint = GetWaypoint(point.slot)) {
      points.push_back(StoredPoint({waypoint->position, waypoint->altitude}));
      points.back().symbol = waypoint->symbol;
    }
  };
  for (int index = 0; const std::optional<NavigationLeg> leg = GetRoutePoint(route, index); ++index) {
    if (index == 0) append(leg->from);
    append(leg->to);
  }
  const std::string title = std::string(Text(TextId::Route)) + ' ' + std::to_string(route + 1);
  return MakeLine(ProfileLine::Kind::Route, title, std::move(points));
}

ProfileLine PathProfileLine(std::span<const LatLon> path, float elevation) {
  std::vector<ProfilePoint> points;
  for (const LatLon position : path) {
    points.push_back({.position = position, .elevation = elevation, .symbol = kPlainSymbol});
  }
  return MakeLine(ProfileLine::Kind::Path, Text(TextId::PathCheck), std::move(points));
}

ProfileLine TrackProfileLine() {
  std::vector<ProfilePoint> points;
  for (const TrackPoint& point : GetTrackPoints()) {
    points.push_back(RecordedPoint(point.Position(), point.height, point.time));
  }
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (fix && ReadSettings(setting::TrackMode) != TrackMode::Off) {
    points.push_back(RecordedPoint(fix->position, fix->height, fix->time));
  }
  return MakeLine(ProfileLine::Kind::Track, Text(TextId::TrackHistory), std::move(points));
}

}  // namespace plotvista
