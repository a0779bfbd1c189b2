#include "navscreens/routes/route_options_screen.h"

#include "core/geodesy/great_circle.h"
#include "core/store/fix_store.h"
#include "core/store/route_store.h"
#include "core/store/status_word.h"
#include "core/store/track_log.h"
#include "mapview/relief/elevations.h"
#include "mapview/screens/elevation_profile_screen.h"
#include "mapview/screens/map_page.h"
#include "navscreens/mapviews/path_check_screen.h"
#include "navscreens/routes/route_list_screen.h"

namespace plotvista {
namespace {

/// Not where the unit has only stood. The profile goes on from the last point to the unit, as on a straight way the
/// automatic modes may have recorded only its start.
bool HasTrackProfile() {
  const TrackExtent track = GetTrackExtent();
  if (track.count == 0 || track.length > 0) return track.count > 0;
  const std::optional<FixRecord> fix = GetCurrentFix();
  const float interval = GetTrackRecordingInterval();
  return fix && fix->IsMeasured() && interval > 0 &&
         ComputeDistanceFast(GetTrackPoint(track.head)->Position(), fix->position) >= interval;
}

void ChooseTrack() {
  const bool available = !HasStatus(Status::SimulatorRunning) && HasTrackProfile();
  available ? ShowTrackProfile() : ShowBriefInfo(TextId::TrackIsNotAvailable);
}

void ChooseRoute() {
  if (CountRoutesInUse() == 0) return ShowBriefInfo(TextId::NoRoutesDefined);
  TheDesktop().Add<RouteProfileScreen>();
}

}  // namespace

RouteOptionsScreen::RouteOptionsScreen() : ListPopup(kScreenRect.Centred(200, 116), TextId::VertProfile) {
  KitVerticalList& list = AddList({.font = FontId::BArial15});
  const auto addLine = [&](TextId text, std::function<void()> action) {
    list.AddToEnd(text, [this, action = std::move(action)] {
      Destroy();
      action();
    });
  };
  addLine(TextId::TrackHistory, ChooseTrack);
  addLine(TextId::PathCheck, [] { TheDesktop().Add<PathCheckScreen>(); });
  if (HasReliefLayer()) addLine(TextId::Route, ChooseRoute);
  // Only the map page keeps what the map has found up to date.
  const std::optional<MapObject>& road = TheMapView().Info().profileObject;
  if (road && TheDesktop().FindWindow<MapPage>()) addLine(TextId::HighlightedRoad, [road] { ShowRoadProfile(*road); });
}

}  // namespace plotvista
