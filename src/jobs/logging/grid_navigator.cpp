#include "jobs/logging/grid_navigator.h"

#include "core/alarms/alarm_list.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

/// Of the job's memory count.
constexpr std::uint64_t kGridMemoryLimit = 4'980'000;

int ChargeOfValue(const MenuAttributeDef&) { return 12; }
int ChargeOfValue(const NumericAttributeDef&) { return 20; }
int ChargeOfValue(const TextAttributeDef&) { return 12; }

std::uint64_t EstimatePointCharge(const FeatureType& type) {
  constexpr int kPointCharge = 28;
  std::uint64_t charge = kPointCharge;
  for (const AttributeDef& attribute : type.attributes) {
    charge += std::visit([](const auto& definition) { return ChargeOfValue(definition); }, attribute);
  }
  return charge;
}

}  // namespace

std::optional<LatLon> PointPosition(const FeatureIndexEntry* feature) {
  const Lock lock = LockGlobalData();
  if (!feature || !feature->geometry || feature->geometry->GetKind() != FeatureShape::Point) return std::nullopt;
  return ToLatLon(feature->geometry->LastPart().vertices.front());
}

bool GridNavigator::CanCreateGrid(int typeIndex) const {
  const Lock lock = LockGlobalData();
  const FeatureType& type = job_.types[typeIndex];
  return type.shape == FeatureShape::Grid && type.grid.rows > 0 && type.grid.columns > 0 &&
         job_.jobMemoryCount + EstimatePointCharge(type) * type.grid.rows * type.grid.columns < kGridMemoryLimit;
}

bool GridNavigator::HasRoomForPoint() const {
  const Lock lock = LockGlobalData();
  return job_.jobMemoryCount <= kGridMemoryLimit;
}

bool GridNavigator::CreateGrid(int typeIndex) {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!fix || logger_.IsFull() || !CanCreateGrid(typeIndex)) return false;

  const GridLayout& grid = job_.types[typeIndex].grid;
  Lock lock = LockGlobalData();
  job_.ReserveFeatures(grid.rows * grid.columns + JobContainer::kRoomForNewFeatures);
  lock.unlock();
  int count = 0;
  for (const LatLon position : PlanGridPoints(grid, fix->position, fix->ecef)) {
    const std::optional<FeatureId> id =
        HasRoomForPoint() ? logger_.AddPlannedPoint(typeIndex, ToJobVertex(position)) : std::nullopt;
    if (!id) break;
    if (count++ == 0) firstPoint_ = *id;
  }
  logger_.StorePlannedPoints();
  walk_.emplace(grid, count);
  currentPoint_ = 0;
  return count > 0 && logger_.ResumeFeature(firstPoint_);
}

bool GridNavigator::IsVisited(int point) const {
  const FeatureIndexEntry* const feature = job_.features.Find(IdOf(point));
  return !feature || feature->updated;
}

bool GridNavigator::HasUnvisitedPoints() const {
  for (int point = 0; walk_ && point < walk_->GridPointCount(); ++point) {
    if (!IsVisited(point)) return true;
  }
  return false;
}

void GridNavigator::GoToNextGridPoint() {
  EndGridNavigation();
  if (!walk_) return;
  const std::optional<int> point = walk_->Next(currentPoint_, [this](int candidate) { return IsVisited(candidate); });
  if (!point) return;
  const FeatureIndexEntry* const feature = job_.features.Find(IdOf(*point));
  if (const std::optional<LatLon> position = PointPosition(feature)) StartGoTo(feature, *position);
}

void GridNavigator::GoToSelectedFeature(std::optional<FeatureId> selected, LatLon cursor) {
  EndGridNavigation();
  const FeatureIndexEntry* const feature = job_.features.Find(selected);
  StartGoTo(feature, PointPosition(feature).value_or(cursor));
}

void GridNavigator::StartGoTo(const FeatureIndexEntry* feature, LatLon position) {
  targetPosition_ = position;
  PutWaypoint({.name = feature ? job_.TypeOf(*feature).name.View() : Text(TextId::MapPosTitle),
               .position = targetPosition_,
               .timeStamp = ToTimeStamp(GetGpsTime()),
               .kind = WaypointKind::Marked},
              kMapPointSlot);
  GoToWaypoint(kMapPointSlot);
  target_ = feature ? std::optional(feature->id) : std::nullopt;
  currentPoint_ = feature ? PointOf(feature->id) : -1;
}

void GridNavigator::EndGridNavigation() {
  CancelGoTo();
  DeleteWaypoint(kTemporaryGoToSlot);
  DeleteWaypoint(kMapPointSlot);
  RemoveAlarm(AlarmType::AlarmArrival);
  target_.reset();
}

std::optional<FeatureId> GridNavigator::GridTargetFeature() const {
  const std::optional<WaypointRecord> waypoint = GetWaypoint(kMapPointSlot);
  const bool stillFollowed = GetTargetWaypoint() == kMapPointSlot && waypoint && waypoint->position == targetPosition_;
  return stillFollowed && job_.features.Find(target_) ? target_ : std::nullopt;
}

}  // namespace plotvista
