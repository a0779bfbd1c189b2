#include "surveydata/local_offset.h"

#include <cmath>

#include "core/geodesy/ellipsoid.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "core/store/waypoint_store.h"
#include "surveydata/antenna.h"

namespace plotvista {

LocalOffset EcefDeltaToLocal(const Ecef& delta, LatLon place) {
  const double outward = std::cos(place.longitude) * delta.x + std::sin(place.longitude) * delta.y;
  return {.east = std::cos(place.longitude) * delta.y - std::sin(place.longitude) * delta.x,
          .north = std::cos(place.latitude) * delta.z - std::sin(place.latitude) * outward,
          .up = std::sin(place.latitude) * delta.z + std::cos(place.latitude) * outward};
}

std::optional<StakeoutOffset> ComputeStakeoutOffset() {
  const std::optional<int> slot = GetTargetWaypoint();
  const std::optional<WaypointRecord> target = slot ? GetWaypoint(*slot) : std::nullopt;
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!target || !fix || !HasStatus(Status::PositionAvailable)) return std::nullopt;

  const Ecef way = GeodeticToEcef({target->position, fix->height}) - GeodeticToEcef({fix->position, fix->height});
  const LocalOffset level = EcefDeltaToLocal(way, fix->position);
  StakeoutOffset offset{level.east, level.north};
  if (const std::optional<float> height = target->KnownAltitude()) {
    offset.up = *height - fix->height + ComputeAntennaVerticalHeight();
  }
  return offset;
}

std::optional<double> ComputeStakeoutDistance() {
  const std::optional<StakeoutOffset> offset = ComputeStakeoutOffset();
  return offset ? std::optional(std::hypot(offset->east, offset->north)) : std::nullopt;
}

}  // namespace plotvista
