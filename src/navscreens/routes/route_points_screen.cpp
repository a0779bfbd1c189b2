#include "navscreens/routes/route_points_screen.h"

#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "core/values/headings.h"
#include "core/values/lengths.h"
#include "navscreens/waypoints/waypoint_screen.h"

namespace plotvista {
namespace {

constexpr Rect kLegArea{4, 268, 235, 315};
constexpr int kLegNumberWidth = 58;
/// Metres; a shorter leg has no bearing worth showing.
constexpr float kShortestShownLeg = 1;

}  // namespace

RoutePointsScreen::RoutePointsScreen(TextId title, int route, int listBottom)
    : TitledDialog(title),
      route_(route),
      points_(GetRoutePoints(route)),
      list_(Add<KitVerticalList>(Rect{4, 22, 235, listBottom}, Frame::Thin, TextStyle{.font = theme::kBodyFont})) {
  const auto addValue = [this](Rect area, TextId caption, std::string LegTexts::*text) {
    auto& field = Add<PageHeader>(area, [this, text] { return DescribeSelectedLeg().*text; });
    field.Caption().SetText(caption);
  };
  Rect area = kLegArea;
  addValue(area.CutLeft(kLegNumberWidth), TextId::Leg, &LegTexts::number);
  addValue(area.Column(0, 2), TextId::Bearing, &LegTexts::bearing);
  addValue(area.Column(1, 2), TextId::Distance, &LegTexts::distance);
}

RoutePointsScreen::LegTexts RoutePointsScreen::DescribeSelectedLeg() const {
  const int end = list_.SelectedIndex();
  const bool isLeg = end > 0 && end < std::ssize(points_);
  const auto from = isLeg ? GetWaypoint(points_[end - 1].slot) : std::nullopt;
  const auto to = isLeg ? GetWaypoint(points_[end].slot) : std::nullopt;
  if (!from || !to) return {" - - ", " - - - ", "-.- -"};
  const RouteLeg leg = ComputeDistanceBearing(from->position, to->position);
  if (leg.length < kShortestShownLeg) return {std::to_string(end), " - - - ", "0.00"};
  return {std::to_string(end), FormatHeading(leg.initialCourse, GetMagneticVariation(from->position)),
          FormatDistance(leg.length, ReadSettings(setting::DistanceUnit))};
}

bool RoutePointsScreen::OnKey(Key key) {
  if (key != Key::Mark) return TitledDialog::OnKey(key);
  WaypointScreen::Open();
  return true;
}

}  // namespace plotvista
