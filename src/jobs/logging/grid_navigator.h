#pragma once

#include <optional>
#include <string_view>

#include "jobs/logging/grid_pattern.h"
#include "jobs/logging/job_logger.h"

namespace plotvista {

/// Of a point feature; for another, or none, there is none.
std::optional<LatLon> PointPosition(const FeatureIndexEntry* feature);

/// Lays out a grid of sample points as features of the job, and leads the user from one to the next, or to a feature
/// chosen on the map. A point counts as visited once it has been taken up for logging. Main thread only.
class GridNavigator {
 public:
  GridNavigator(JobContainer& job, JobLogger& logger) : job_(job), logger_(logger) {}

  /// Whether the type is a grid type whose points fit the job's memory.
  bool CanCreateGrid(int typeIndex) const;
  /// From the current fix; the first point becomes the current feature. When the room runs out on the way, the points
  /// made so far stay. False when there is none.
  bool CreateGrid(int typeIndex);

  /// These know only of a grid that was made since the job was opened.
  bool HasGrid() const { return walk_.has_value(); }
  bool HasUnvisitedPoints() const;

  /// Starts no go-to when all are visited.
  void GoToNextGridPoint();
  /// To a point feature itself; for another feature, or none, to `cursor`.
  void GoToSelectedFeature(std::optional<FeatureId> selected, LatLon cursor);
  void EndGridNavigation();

  /// The feature that the go-to leads to; none once the user has cancelled that, or chosen another target.
  std::optional<FeatureId> GridTargetFeature() const;

 private:
  int PointOf(FeatureId id) const { return static_cast<int>(id) - static_cast<int>(firstPoint_); }
  FeatureId IdOf(int point) const { return FeatureId{static_cast<int>(firstPoint_) + point}; }
  bool IsVisited(int point) const;
  bool HasRoomForPoint() const;
  void StartGoTo(const FeatureIndexEntry* feature, LatLon position);

  JobContainer& job_;
  JobLogger& logger_;
  std::optional<GridWalk> walk_;
  FeatureId firstPoint_{};
  int currentPoint_ = -1;
  std::optional<FeatureId> target_;
  LatLon targetPosition_;
};

}  // namespace plotvista
