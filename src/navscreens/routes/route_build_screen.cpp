#include "navscreens/routes/route_build_screen.h"

#include <algorithm>

#include "core/editing/waypoint_editing.h"
#include "navscreens/waypoints/waypoint_finder.h"
#include "shell/save_stores.h"

namespace plotvista {
namespace {

/// A route that was made elsewhere can have one more.
constexpr int kMostPoints = 30;
constexpr int kListBottom = 229;
constexpr Rect kSaveButton{43, 235, 196, 262};
constexpr std::string_view kEmptyRow = " - - - - - - - - - - - - - -";

}  // namespace

RouteBuildScreen::RouteBuildScreen(int route)
    : RoutePointsScreen(GetRoute(route) ? TextId::ViewEditRoute : TextId::CreateRoute, route, kListBottom),
      saveButton_(Add<KitTextButton>(kSaveButton, TextId::SaveRouteButton, [this] { SaveAndClose(); })) {
  List().LeaveAtEnds();
  List().onChoose = [this](const KitListItem&) { FindPoint(IsOnPoint() ? Edit::Replace : Edit::Add); };
  FillList(0);
}

int RouteBuildScreen::LastSelectableRow() { return std::min(PointCount(), List().Count() - 1); }

void RouteBuildScreen::FillList(int selectedRow) {
  List().Clear();
  for (const RoutePointRef& point : Points()) {
    List().AddToEnd([slot = point.slot] { return GetWaypointDisplayName(slot); });
  }
  for (int row = PointCount(); row < kMostPoints; ++row) List().AddToEnd(kEmptyRow).enabled = row == PointCount();
  SelectRow(selectedRow);
}

void RouteBuildScreen::SelectRow(int row) {
  List().Select(std::clamp(row, 0, LastSelectableRow()));
  List().TakeFocus();
}

void RouteBuildScreen::TakeAppendedPoints() {
  const RoutePoints stored = GetRoutePoints(Route());
  if (std::ssize(stored) <= storedCount_) return;
  Points().insert(Points().end(), stored.begin() + storedCount_, stored.end());
  storedCount_ = static_cast<int>(stored.size());
  FillList(List().SelectedIndex());
}

bool RouteBuildScreen::InterceptKey(Key key) {
  if (key == Key::Left || key == Key::Right) {
    saveButton_.TakeFocus();
  } else if (saveButton_.HasFocus() && (key == Key::Up || key == Key::Down)) {
    SelectRow(key == Key::Up ? LastSelectableRow() : 0);
  } else if (key == Key::Up && List().SelectedIndex() == 0) {
    SelectRow(PointCount() - 1);
  } else {
    return false;
  }
  return true;
}

bool RouteBuildScreen::OnKey(Key key) {
  if (key == Key::Menu) {
    OpenContextMenu(IsOnPoint() ? ScreenKind::RoutePoint : ScreenKind::RouteEnd);
    return true;
  }
  const bool leaves = key == Key::Escape || key == Key::NextPage || key == Key::Survey;
  const bool stays = leaves && !ConfirmLeaving();
  // The other two keys are for the page below, and reach it in any case.
  return (stays && key == Key::Escape) || RoutePointsScreen::OnKey(key);
}

bool RouteBuildScreen::ConfirmLeaving() {
  return !modified_ || !AskQuestion(TextId::AskSaveRoute, TextId::Attention, Answer::Yes) || SaveRoute();
}

bool RouteBuildScreen::OnNotice(const KitNotice& notice) {
  const auto* const command = notice.As<CommandId>();
  if (!command) return RoutePointsScreen::OnNotice(notice);
  switch (*command) {
    case CommandId::InsertRoutePoint: FindPoint(Edit::Insert); break;
    case CommandId::ReplaceRoutePoint: FindPoint(Edit::Replace); break;
    case CommandId::DeleteRoutePoint: DeleteSelectedPoint(); break;
    case CommandId::SaveRoute: SaveAndClose(); break;
    default: return false;
  }
  return true;
}

void RouteBuildScreen::FindPoint(Edit edit) {
  // Before the finder opens, which may make a waypoint for the route.
  if (edit != Edit::Replace && PointCount() >= kMostPoints) return ShowMessage(TextId::RouteIsFull, TextId::Warning);
  const TextId title = edit == Edit::Insert ? TextId::InsertWpt
                       : edit == Edit::Add  ? TextId::AddWpt
                                            : TextId::ReplaceWpt;
  PickWaypoint(*this, title, WaypointFinder::Purpose::RoutePoint,
               [this, edit, row = List().SelectedIndex()](RoutePointRef point) { TakePoint(edit, row, point); });
}

void RouteBuildScreen::TakePoint(Edit edit, int row, RoutePointRef point) {
  if (edit == Edit::Replace) {
    Points()[row] = point;
  } else {
    Points().insert(Points().begin() + row, point);
  }
  if (PointCount() > 1) modified_ = true;
  FillList(edit == Edit::Replace ? row : row + 1);
}

void RouteBuildScreen::DeleteSelectedPoint() {
  const int row = List().SelectedIndex();
  Points().erase(Points().begin() + row);
  modified_ = true;
  FillList(row - 1);
}

bool RouteBuildScreen::SaveRoute() {
  const bool saved = ReplaceRoutePoints(Route(), Points());
  storedCount_ = static_cast<int>(GetRoutePoints(Route()).size());
  modified_ = false;
  SaveStoresOrWarn();
  if (!saved) ShowMessage(TextId::RouteNeedsTwoWaypoints, TextId::Attention);
  return saved;
}

void RouteBuildScreen::SaveAndClose() {
  if (SaveRoute()) Destroy();
}

}  // namespace plotvista
