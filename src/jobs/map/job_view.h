#pragma once

#include <optional>

#include "jobs/logging/job_store.h"
#include "mapview/overlays/waypoint_overlay.h"

namespace plotvista {

/// Draws the features of a job on the map image, but for those of hidden types. Main thread only.
class JobView {
 public:
  /// From close by, features are labelled with their type; a crowd of them only once the zooming has stopped.
  void DrawFeatures(MapPainter& painter, const MapWorld& world, WaypointIcons& icons, const ActiveJob& job);

 private:
  double lastScale_ = 0;
};

/// The icon of a point in the waypoint icon set. An updated point has the one that follows its type's.
int FeatureIcon(const FeatureType& type, bool updated);

/// Selects the nearest point within six pixels of a pixel of the map image; else the nearest line or outline within
/// four, of equal ones the newest; else nothing.
void SelectFeatureAt(ActiveJob& job, const MapWorld& world, Point pixel);

}  // namespace plotvista
