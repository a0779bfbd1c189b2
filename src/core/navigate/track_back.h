#pragma once

#include <optional>
#include <vector>

#include "base/singleton.h"
#include "core/geodesy/position.h"
#include "core/store/route_store.h"

// Navigation along the recorded track, over points at least 0.01 nautical miles apart. It creates nothing lasting:
// the ends of a leg are put into two reserved waypoint slots. Recording is off until the unit arrives. Any thread may
// call these.

namespace plotvista {

/// `backward` sets the direction to "from the newest point"; otherwise the last direction holds. False when the track
/// is too short.
bool StartTrackBack(bool backward = true);
/// Ends track-back and switches recording on again.
void ResetTrackBack();
bool IsTrackBackActive();

/// 0 unless track-back is running.
int GetTrackBackLegCount();
/// The current leg.
std::optional<int> GetTrackBackPoint();
/// Puts the ends of the leg into the two track-back slots.
bool SetTrackBackPoint(int leg);
/// At the end of the last leg, whose target is then named so.
void NoteTrackBackArrival();

/// The current leg, between the two slots.
std::optional<NavigationLeg> GetTrackBackLeg();
/// Any leg.
std::optional<RouteLeg> ComputeTrackBackLeg(int leg);

/// The state behind the functions above.
struct TrackBackState : Singleton<TrackBackState> {
  std::vector<LatLon> points;  ///< In the order of travel; empty unless track-back is running
  bool arrived = false;
};

}  // namespace plotvista
