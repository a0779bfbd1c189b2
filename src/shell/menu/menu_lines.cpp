#include "shell/menu/menu_lines.h"

#include <algorithm>
#include <span>

#include "core/store/map_link.h"
#include "core/store/status_word.h"
#include "shell/shell.h"

namespace plotvista {
namespace {

using Lines = std::span<const MenuLine>;

constexpr MenuLine kSetup{CommandId::Setup, TextId::Setup};
constexpr MenuLine kAbout{CommandId::About, TextId::About};
constexpr MenuLine kExit{CommandId::Exit, TextId::Exit};
constexpr MenuLine kSaveTrack{CommandId::SaveTrackToRoute, TextId::SaveTrkToRte};
constexpr MenuLine kInsertPoint{CommandId::InsertRoutePoint, TextId::InsertWpt};
constexpr MenuLine kSaveRoute{CommandId::SaveRoute, TextId::SaveRoute};

/// Above the lines of every kind but those of routes.
constexpr MenuLine kReceiverLines[] = {
    {CommandId::ReceiverMode, TextId::ReceiverMode},
    {CommandId::DgpsConfiguration, TextId::DgpsConfiguration},
    {CommandId::InitializeRtk, TextId::InitializeRtk},
    {CommandId::BaseStation, TextId::BaseStation},
};

constexpr MenuLine kNavigationLines[] = {
    {CommandId::FileManager, TextId::FileManager},
    {CommandId::NewJob, TextId::NewJob},
    {CommandId::OpenJob, TextId::OpenJob},
    {CommandId::CloseJob, TextId::CloseJob},
    {CommandId::NewFeature, TextId::NewFeature},
    {CommandId::CurrentFeature, TextId::MemoryCurrentJob},
    {CommandId::RepeatFeature, TextId::RepeatFeature},
    {CommandId::Offset, TextId::Offset},
    {CommandId::LoggingInterval, TextId::LoggingInterval},
    {CommandId::Mark, TextId::Mark},
    {CommandId::GoTo, TextId::GotoCaps},
    {CommandId::GoToCursor, TextId::Goto},
    {CommandId::Routes, TextId::MenuRoutes},
    {CommandId::Projection, TextId::MenuProjection},
    {CommandId::VerticalProfile, TextId::VertProfile},
    kSetup,
    {CommandId::ShowMapInfo, TextId::ShowMapInfo},
    {CommandId::HideMapInfo, TextId::HideMapInfo},
    {CommandId::CustomizeMap, TextId::Customize},
    {CommandId::Customize, TextId::Customize},
    {CommandId::ResetTrip, TextId::ResetTrip},
    {CommandId::Tips, TextId::TipsOn},
    kAbout,
    kExit,
};

constexpr MenuLine kStoredRouteLines[] = {
    {CommandId::ActivateRoute, TextId::ActivateRoute},
    {CommandId::DeactivateRoute, TextId::DeactivateRoute},
    {CommandId::SelectLeg, TextId::SelectLeg},
    {CommandId::EditRoute, TextId::ViewEditRoute},
    {CommandId::ReverseRoute, TextId::ReverseRoute},
    {CommandId::DeleteRoute, TextId::DeleteRoute},
    kSaveTrack,
    {CommandId::MapViewRoute, TextId::MapViewRoute},
    {CommandId::RouteProfile, TextId::VerticalProfile},
};

constexpr MenuLine kEmptyRouteLines[] = {{CommandId::CreateRoute, TextId::CreateNewRte}, kSaveTrack};
constexpr MenuLine kActiveBacktrackLines[] = {
    {CommandId::DeactivateBacktrack, TextId::Deactivate}, {CommandId::AdvanceLeg, TextId::AdvanceLeg}, kSaveTrack};
constexpr MenuLine kInactiveBacktrackLines[] = {{CommandId::ActivateBacktrack, TextId::ActivateBacktrk}, kSaveTrack};
constexpr MenuLine kRoutePointLines[] = {kInsertPoint,
                                         {CommandId::DeleteRoutePoint, TextId::DeleteWpt},
                                         {CommandId::ReplaceRoutePoint, TextId::ReplaceWpt},
                                         kSaveRoute};
constexpr MenuLine kRouteEndLines[] = {kInsertPoint, kSaveRoute};
constexpr MenuLine kWaypointLines[] = {{CommandId::EditWaypoint, TextId::EditWpt},
                                       {CommandId::DeleteWaypoint, TextId::DeleteWpt}};
constexpr MenuLine kGeneralLines[] = {kSetup, kAbout, kExit};

struct Menu {
  Lines top;
  Lines own;
};

Menu MenuOf(ScreenKind kind) {
  switch (kind) {
    case ScreenKind::SatelliteStatusPage:
    case ScreenKind::MapPage:
    case ScreenKind::DataFieldPage:
    case ScreenKind::SecondaryPositionPage:
    case ScreenKind::FeatureScreen: return {kReceiverLines, kNavigationLines};
    case ScreenKind::EmptyRoute: return {{}, kEmptyRouteLines};
    case ScreenKind::ActiveRoute:
    case ScreenKind::InactiveRoute: return {{}, kStoredRouteLines};
    case ScreenKind::ActiveBacktrack: return {{}, kActiveBacktrackLines};
    case ScreenKind::InactiveBacktrack: return {{}, kInactiveBacktrackLines};
    case ScreenKind::RoutePoint: return {{}, kRoutePointLines};
    case ScreenKind::RouteEnd: return {{}, kRouteEndLines};
    case ScreenKind::ObjectDetail: return {{}, kGeneralLines};
    case ScreenKind::WaypointList: return {kReceiverLines, kWaypointLines};
    case ScreenKind::Other: break;
  }
  return {kReceiverLines, kGeneralLines};
}

/// The conditions that the shell can judge by itself. A command's owner may have registered a further one.
bool Suits(CommandId command, ScreenKind kind) {
  switch (command) {
    case CommandId::ReceiverMode: return !TheShell().Queries().isSurveyOpen();
    case CommandId::DgpsConfiguration:
    case CommandId::InitializeRtk:
    case CommandId::BaseStation: return HasStatus(Status::SurveyModeFlag);
    case CommandId::GoTo: return !CursorViewActive();
    case CommandId::GoToCursor: return kind == ScreenKind::MapPage && CursorViewActive();
    case CommandId::ShowMapInfo:
    case CommandId::HideMapInfo:
    case CommandId::CustomizeMap: return kind == ScreenKind::MapPage;
    case CommandId::Customize:
    case CommandId::ResetTrip: return kind == ScreenKind::DataFieldPage;
    case CommandId::ActivateRoute: return kind == ScreenKind::InactiveRoute;
    case CommandId::DeactivateRoute:
    case CommandId::SelectLeg: return kind == ScreenKind::ActiveRoute;
    default: return true;
  }
}

}  // namespace

std::vector<MenuLine> ListMenuLines(ScreenKind kind) {
  const auto offered = [kind](MenuLine line) {
    return Suits(line.command, kind) && TheShell().IsOffered(line.command);
  };
  const Menu menu = MenuOf(kind);
  std::vector<MenuLine> lines;
  std::ranges::copy_if(menu.top, std::back_inserter(lines), offered);
  std::ranges::copy_if(menu.own, std::back_inserter(lines), offered);
  return lines;
}

}  // namespace plotvista
