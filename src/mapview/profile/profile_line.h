#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "mapview/view/map_objects.h"
#include "platform/time/week_time.h"

namespace plotvista {

struct ProfilePoint {
  LatLon position;
  double distance = 0;           ///< Metres along the line.
  float elevation = 0;           ///< Metres. Except on the track, the relief's replaces it.
  std::optional<int> symbol;     ///< The waypoint symbol that marks it.
  std::optional<WeekTime> time;  ///< When the unit was there.
};

/// A line whose elevation profile can be shown.
struct ProfileLine {
  enum class Kind { Road, Route, Path, Track };

  Kind kind{};
  std::string title;
  std::vector<ProfilePoint> points;  ///< At most 84.
};

/// Of a line of so many points, every how many-th is kept.
std::size_t ChooseSampleStep(std::size_t points);

// Each gives a line without points when its source has none. `elevation` is what the points start with.

/// Only a line feature has points.
ProfileLine RoadProfileLine(MapSet& set, const MapObject& road, float elevation);
/// In the direction of travel.
ProfileLine RouteProfileLine(int route);
ProfileLine PathProfileLine(std::span<const LatLon> path, float elevation);
/// With the recorded heights in the display datum, up to the present fix while the track is being recorded.
ProfileLine TrackProfileLine();

}  // namespace plotvista
