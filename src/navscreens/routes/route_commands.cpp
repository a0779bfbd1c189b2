#include "navscreens/routes/route_commands.h"

#include "core/editing/route_editing.h"
#include "core/navigate/backtrack_route.h"
#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "mapview/screens/elevation_profile_screen.h"
#include "navscreens/mapviews/map_object_view.h"
#include "navscreens/routes/route_build_screen.h"
#include "navscreens/routes/route_legs_screen.h"
#include "shell/save_stores.h"
#include "shell/screens/wait_box.h"
#include "surveydata/antenna.h"

namespace plotvista {
namespace {

constexpr Rect kSavingBox = kScreenRect.Centred(180, 80);

void ActivateBacktrack() {
  if (HasStatus(Status::SimulatorRunning)) return;
  if (!StartTrackBack()) return ShowMessage(TextId::CouldNotBeCreated, TextId::Backtrack);
  ShowBriefInfo(TextId::TrackLoggingOff);
}

void DeactivateBacktrack() {
  if (HasStatus(Status::SimulatorRunning)) return;
  ResetTrackBack();
  if (ReadSettings(setting::TrackMode) != TrackMode::Off) ShowBriefInfo(TextId::TrackLoggingOn);
}

void AdvanceBacktrack() {
  const std::optional<int> leg = GetTrackBackPoint();  // The unit may pass the point while the question is open.
  if (leg && AskQuestion(TextId::AskAdvanceTrackPoint, TextId::Warning)) SetTrackBackPoint(*leg + 1);
}

bool MakeRouteOfTrack() {
  const WaitBox wait(kSavingBox, TextId::Saving, TextId::TrackRoute);
  return CreateBacktrackRoute(ComputeAntennaVerticalHeight()) > 0;
}

void SaveTrackToRoute() {
  if (!MakeRouteOfTrack()) return ShowMessage(TextId::CouldNotBeSaved, TextId::TrackRoute);
  SaveStoresOrWarn();
}

void AskAndDeleteRoute(int route) {
  if (!AskQuestion(TextId::AskDeleteRoute, TextId::Warning)) return;
  DeleteRoute(route);
  SaveStoresOrWarn();
}

}  // namespace

void RunRouteCommand(CommandId command, int route) {
  switch (command) {
    case CommandId::CreateRoute:
    case CommandId::EditRoute: TheDesktop().Add<RouteBuildScreen>(route); break;
    case CommandId::SelectLeg: TheDesktop().Add<RouteLegsScreen>(route); break;
    case CommandId::ActivateRoute:
      StartRouteNavigation(route);
      SaveStoresOrWarn();
      break;
    case CommandId::DeactivateRoute:
      ClearNavigationTarget();
      SaveStoresOrWarn();
      break;
    case CommandId::ReverseRoute:
      ReverseRoute(route);
      SaveStoresOrWarn();
      break;
    case CommandId::DeleteRoute: AskAndDeleteRoute(route); break;
    case CommandId::MapViewRoute: MapObjectView::ForRoute(route); break;
    case CommandId::RouteProfile: ShowRouteProfile(route); break;
    case CommandId::ActivateBacktrack: ActivateBacktrack(); break;
    case CommandId::DeactivateBacktrack: DeactivateBacktrack(); break;
    case CommandId::AdvanceLeg: AdvanceBacktrack(); break;
    case CommandId::SaveTrackToRoute: SaveTrackToRoute(); break;
    default: break;
  }
}

}  // namespace plotvista
