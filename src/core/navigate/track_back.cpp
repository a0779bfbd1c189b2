#include "core/navigate/track_back.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "base/measures.h"
#include "base/text.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/map_link.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "core/store/waypoint_store.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr float kLeastSpacing = 0.01 * kMetresPerNauticalMile;

TrackBackState& State() { return TrackBackState::Instance(); }

bool HasLeg(int leg) { return leg >= 0 && leg < GetTrackBackLegCount(); }

/// The newest point, then each one that is far enough from the one picked before it.
std::vector<LatLon> PickPoints(const std::vector<TrackPoint>& track) {
  std::vector<LatLon> points;
  for (const TrackPoint& point : std::views::reverse(track)) {
    if (points.empty() || ComputeDistanceFast(points.back(), point.Position()) > kLeastSpacing) {
      points.push_back(point.Position());
    }
  }
  return points;
}

/// The number of legs stays, so when the oldest point was not picked the way ends one point early.
void StartFromOldest(std::vector<LatLon>& points, LatLon oldest) {
  std::ranges::reverse(points);
  if (points.front() == oldest) return;
  points.insert(points.begin(), oldest);
  points.pop_back();
}

void PlaceLegEnd(int slot, std::string_view name, LatLon position) {
  SetWaypointUse(slot, kUsedByTrackBack, true);
  const auto placed = GetWaypoint(slot);
  if (placed && placed->name == name && placed->position == position) return;
  PutWaypoint({.name = name, .position = position, .timeStamp = ToTimeStamp(GetGpsTime())}, slot);
}

void ReleaseLegEnds() {
  for (const int slot : {kTrackBackStartSlot, kTrackBackEndSlot}) SetWaypointUse(slot, kUsedByTrackBack, false);
}

void PlaceLegEnds(int leg) {
  const std::string target = State().arrived ? "ARRIVED" : Format("BP%04i", GetTrackBackLegCount() - leg);
  PlaceLegEnd(kTrackBackStartSlot, "BACK-SRC", State().points[leg]);
  PlaceLegEnd(kTrackBackEndSlot, target, State().points[leg + 1]);
}

}  // namespace

bool StartTrackBack(bool backward) {
  const Lock lock = LockGlobalData();
  FinishTrackRecording();  // Or the way back would cut the last corner.
  const std::vector<TrackPoint> track = GetTrackCorners();
  std::vector<LatLon> points = PickPoints(track);
  if (points.size() < 2) {
    if (IsTrackBackActive()) ResetTrackBack();
    return false;
  }
  if (backward) WriteSettings(setting::TrackBackDirection, TrackBackDirection::FromNewest);
  if (ReadSettings(setting::TrackBackDirection) == TrackBackDirection::FromOldest) {
    StartFromOldest(points, track.front().Position());
  }

  SuspendTrackRecording(TrackPause::TrackBack);
  CancelGoTo();
  ClearNavigationTarget();
  ReleaseLegEnds();
  DeleteWaypoint(kTrackBackEndSlot);  // So that the map hears of the target even if an earlier run had the same
  State().points = std::move(points);
  State().arrived = false;
  return SetTrackBackPoint(0);
}

void ResetTrackBack() {
  const Lock lock = LockGlobalData();
  State().points.clear();
  State().arrived = false;
  ResumeTrackRecording(TrackPause::TrackBack);
  WriteSettings(setting::TrackBackPoint, 0);
  ReleaseLegEnds();
  InvalidateNavigationData();
  NotifyMap({MapChange::Content, MapChange::OverlayGeometry});
}

bool IsTrackBackActive() { return GetTrackBackLegCount() > 0; }

int GetTrackBackLegCount() {
  const Lock lock = LockGlobalData();
  return std::max(0, static_cast<int>(State().points.size()) - 1);
}

std::optional<int> GetTrackBackPoint() {
  const Lock lock = LockGlobalData();
  return IsTrackBackActive() ? std::optional(ReadSettings(setting::TrackBackPoint)) : std::nullopt;
}

bool SetTrackBackPoint(int leg) {
  const Lock lock = LockGlobalData();
  if (!HasLeg(leg)) return false;
  WriteSettings(setting::TrackBackPoint, leg);
  PlaceLegEnds(leg);
  return true;
}

void NoteTrackBackArrival() {
  const Lock lock = LockGlobalData();
  const auto leg = GetTrackBackPoint();
  if (!leg) return;
  State().arrived = true;
  PlaceLegEnds(*leg);
}

std::optional<NavigationLeg> GetTrackBackLeg() {
  const Lock lock = LockGlobalData();
  const auto leg = ComputeTrackBackLeg(ReadSettings(setting::TrackBackPoint));
  return leg ? std::optional(NavigationLeg{*leg, {kTrackBackStartSlot}, {kTrackBackEndSlot}}) : std::nullopt;
}

std::optional<RouteLeg> ComputeTrackBackLeg(int leg) {
  const Lock lock = LockGlobalData();
  if (!HasLeg(leg)) return std::nullopt;
  return ComputeDistanceBearing(State().points[leg], State().points[leg + 1]);
}

}  // namespace plotvista
