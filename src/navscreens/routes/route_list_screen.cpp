#include "navscreens/routes/route_list_screen.h"

#include "core/editing/route_editing.h"
#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "core/store/settings.h"
#include "core/values/lengths.h"
#include "navscreens/routes/route_commands.h"
#include "shell/save_stores.h"

namespace plotvista {
namespace {

constexpr Rect kListArea{4, 22, 235, 263};
constexpr Rect kTotalsArea{4, 268, 235, 315};
constexpr int kLinesPerRow = 2;

std::string DescribeRoute(int route) {
  const RoutePoints points = GetRoutePoints(route);
  const std::string number = std::to_string(route + 1) + ' ';
  if (points.empty()) return number + std::string(Text(TextId::Empty));
  return number + GetWaypointDisplayName(points.front().slot) + " .. " + GetWaypointDisplayName(points.back().slot);
}

std::string LegCountText(int route) {
  const std::optional<RouteRecord> record = GetRoute(route);
  return record ? std::to_string(record->LegCount()) : "- -";
}

std::string LengthText(int route) {
  return GetRoute(route) ? FormatDistance(GetRouteLength(route), ReadSettings(setting::DistanceUnit)) : "0.00";
}

bool IsRouteFollowed(int route) { return GetActiveRoute() == route && !IsTrackBackActive(); }

void StyleRow(KitListItem& row, bool inUse, bool followed) {
  row.style.font = followed ? FontId::BArial13 : FontId::Arial11;
  row.style.colour = followed ? theme::kFocus : inUse ? theme::kText : theme::kFaintText;
}

}  // namespace

RouteListScreen::RouteListScreen()
    : TitledDialog(TextId::RouteList), list_(Add<RouteLegList>(kListArea, kLinesPerRow)) {
  list_.AddRow(TextId::Backtrack, FontId::Arial11).action = [this] { ChooseBacktrack(); };
  for (int route = 0; route < kRouteCount; ++route) {
    list_.AddRow([route] { return DescribeRoute(route); }, FontId::Arial11).action = [this, route] {
      ChooseRoute(route);
    };
  }
  StyleRows();

  Add<PageHeader>(kTotalsArea.Column(0, 2), [this] { return LegCountText(SelectedRoute()); })
      .Caption()
      .SetText(TextId::Legs);
  Add<PageHeader>(kTotalsArea.Column(1, 2), [this] { return LengthText(SelectedRoute()); })
      .Caption()
      .SetText(TextId::Distance);
}

void RouteListScreen::StyleRows() {
  StyleRow(list_.Item(0), true, IsTrackBackActive());
  for (int route = 0; route < kRouteCount; ++route) {
    StyleRow(list_.Item(route + 1), GetRoute(route).has_value(), IsRouteFollowed(route));
  }
}

ScreenKind RouteListScreen::MenuKind() const {
  const int route = SelectedRoute();
  if (route < 0) return IsTrackBackActive() ? ScreenKind::ActiveBacktrack : ScreenKind::InactiveBacktrack;
  if (!GetRoute(route)) return ScreenKind::EmptyRoute;
  return IsRouteFollowed(route) ? ScreenKind::ActiveRoute : ScreenKind::InactiveRoute;
}

void RouteListScreen::ChooseRoute(int route) { RunRouteCommand(CommandId::EditRoute, route); }

bool RouteListScreen::OnKey(Key key) {
  if (key != Key::Menu) return TitledDialog::OnKey(key);
  OpenContextMenu(MenuKind());
  return true;
}

bool RouteListScreen::OnNotice(const KitNotice& notice) {
  const auto* const command = notice.As<CommandId>();
  if (!command) return TitledDialog::OnNotice(notice);
  RunRouteCommand(*command, SelectedRoute());
  StyleRows();
  return true;
}

void RouteProfileScreen::ChooseRoute(int route) { RunRouteCommand(CommandId::RouteProfile, route); }

void RouteAppendScreen::ChooseRoute(int route) {
  if (!GetRoute(route)) return ShowMessage(TextId::CanOnlyAddToRoute, TextId::Attention);
  if (!AppendRoutePoint(route, {slot_})) return ShowMessage(TextId::RouteIsFull, TextId::Warning);
  Destroy();
  SaveStoresOrWarn();
}

}  // namespace plotvista
