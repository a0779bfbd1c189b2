#pragma once

#include "mapview/view/map_objects.h"

namespace plotvista {

/// What lies under the cursor, or ahead of the unit while the map follows it.
struct CursorInfo {
  std::vector<std::string> names;          ///< At most two, the more important first.
  std::vector<MapObject> objects;          ///< At most five.
  std::optional<LatLon> pointObject;       ///< Where the point, of the map or the job, among the names lies.
  std::optional<MapObject> profileObject;  ///< A road on terrain, whose elevation profile can be shown.

  // Only under the cursor
  std::vector<int> waypoints;      ///< Their slots; none on a point of the job.
  bool onJobFeature = false;       ///< The job has selected it.
  std::optional<float> elevation;  ///< Metres; only where there is no name.

  /// Whether the pick list has something to offer.
  bool HasHighlights() const { return !objects.empty() || !waypoints.empty(); }
  /// "A / B", one name or the elevation, in at most 40 characters; empty when there is none of these.
  std::string Text() const;
};

// `lastRoad` is the `profileObject` of the inspection before. It is kept while other objects cover the spot, such as a
// point of interest on the road, and forgotten on open ground.

/// At a pixel of the map image.
CursorInfo InspectUnderCursor(MapWorld& world, Point pixel, const std::optional<MapObject>& lastRoad);
CursorInfo InspectAhead(MapWorld& world, LatLon position, const std::optional<MapObject>& lastRoad);

/// Metres at a pixel of the map image; only while the map shows terrain.
std::optional<float> ReliefElevationAtPixel(const MapWorld& world, Point pixel);

}  // namespace plotvista
