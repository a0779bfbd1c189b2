#include "core/navigate/backtrack_route.h"

#include <algorithm>

#include "base/text.h"
#include "core/navigate/track_simplify.h"
#include "core/store/fix_store.h"
#include "core/store/route_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

/// Recording may lag behind the unit, in the automatic modes by a whole straight stretch. Where there is no trail, the
/// fix may be left over from the simulator.
void CloseTrail() {
  const auto fix = GetCurrentFix();
  const bool endsTrail = fix && fix->IsMeasured() && GetTrackExtent().count > 0;
  if (endsTrail && ReadSettings(setting::TrackMode) != TrackMode::Off) AppendSavedPlace(*fix);
}

std::optional<std::string> FindFreeNamePrefix() {
  for (int set = 1; set <= 99; ++set) {
    std::string prefix = Format("T%02dP", set);
    if (!FindWaypointByNamePrefix(prefix, prefix.size())) return prefix;
  }
  return std::nullopt;
}

/// One for each point that is far enough from the one before to end a leg.
std::vector<RoutePointRef> CreateNumberedWaypoints(const std::vector<TrackPoint>& points, const std::string& prefix,
                                                   double antennaHeight) {
  std::vector<RoutePointRef> created;
  std::optional<LatLon> before;
  for (const TrackPoint& point : points) {
    if (before && ComputeDistanceBearing(*before, point.Position()).length <= kShortestRouteLeg) continue;
    before = point.Position();
    const std::string name = prefix + Format("%02zu", created.size() + 1);
    const auto slot = AddWaypoint({.name = WaypointName(name),
                                   .position = point.Position(),
                                   .altitude = static_cast<float>(point.height - antennaHeight),
                                   .timeStamp = ToTimeStamp(point.time)});
    if (slot) created.push_back({*slot});
  }
  return created;
}

}  // namespace

int CreateBacktrackRoute(double antennaHeight) {
  const Lock lock = LockGlobalData();
  CloseTrail();
  const std::vector<TrackPoint> track = GetTrackCorners();
  const auto route = FindFreeRoute();
  const auto prefix = FindFreeNamePrefix();
  const bool hasRoom =
      kUserWaypointCount - CountUserWaypoints() >= std::min(static_cast<int>(track.size()), kMaxRoutePoints);
  if (track.size() < 2 || !route || !prefix || !hasRoom) return 0;

  const auto points = CreateNumberedWaypoints(SimplifyTrack(track, GetTrackExtent().length), *prefix, antennaHeight);
  if (BuildRoute(*route, points)) return static_cast<int>(points.size());
  for (const RoutePointRef& point : points) DeleteWaypoint(point.slot);
  return 0;
}

}  // namespace plotvista
