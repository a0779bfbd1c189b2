#include "navscreens/routes/route_legs_screen.h"

#include "core/editing/waypoint_editing.h"
#include "texts/format_text.h"

namespace plotvista {
namespace {

constexpr int kListBottom = 263;

}  // namespace

RouteLegsScreen::RouteLegsScreen(int route) : RoutePointsScreen(TextId::EnterToSelect, route, kListBottom) {
  for (const RoutePointRef& point : Points()) List().AddToEnd(GetWaypointDisplayName(point.slot), List().Count());
  List().onChoose = [this](const KitListItem& row) { SelectLegTo(row.id); };
  MarkCurrentLeg();
}

void RouteLegsScreen::MarkCurrentLeg() {
  const std::optional<int> leg = GetRouteCurrentPoint(Route());
  for (int row = 0; row < List().Count(); ++row) {
    List().Item(row).style =
        leg == row - 1 ? TextStyle{.font = FontId::BArial13, .colour = theme::kFocus} : TextStyle{theme::kBodyFont};
  }
}

void RouteLegsScreen::SelectLegTo(int point) {
  if (point == 0) return;
  const std::string name = GetWaypointDisplayName(Points()[point].slot).substr(0, WaypointName::kCapacity);
  const std::string question = FormatPattern("%s$%s$%s?", {Text(TextId::SelectLeg), Text(TextId::ToLabel), name});
  if (AskQuestion(question, TextId::Attention, Answer::Yes)) SetRouteCurrentPoint(Route(), point - 1);
  MarkCurrentLeg();
}

}  // namespace plotvista
