#include "navscreens/waypoints/waypoint_screen.h"

#include "navscreens/mapviews/map_object_view.h"
#include "navscreens/routes/route_list_screen.h"

namespace plotvista {
namespace {

bool ConfirmSource(PendingWaypoint::Source source) {
  using enum PendingWaypoint::Source;
  return source == Reliable ||
         AskQuestion(source == NoFix ? TextId::AskMarkWithoutFix : TextId::AskMarkWith2dFix, TextId::Warning);
}

}  // namespace

WaypointScreen::WaypointScreen(KitText title, const PendingWaypoint& waypoint)
    : WaypointEditPanel(std::move(title), waypoint, TextId::Route) {}

void WaypointScreen::OnSecondButton() {
  if (const std::optional<int> slot = SaveWaypoint()) TheDesktop().Add<RouteAppendScreen>(*slot);
}

void WaypointScreen::Open(std::optional<LatLon> place) {
  PendingWaypoint waypoint = PendingWaypoint::FromFix(place);
  if (!waypoint.PrepareNewSlot(Text(TextId::PrefixWaypoint)) || !ConfirmSource(waypoint.source)) return;
  // The last fix may be yesterday's, and the first of today have come with the question open.
  if (waypoint.source == PendingWaypoint::Source::NoFix) waypoint.position = PendingWaypoint::FromFix().position;
  TheDesktop().Add<WaypointScreen>(TextId::Mark, waypoint);
}

void WaypointScreen::AtPoint(KitText title, std::string_view message, std::string_view name, int icon,
                             const GeodeticPosition& wgs84) {
  const PendingWaypoint waypoint{.name = name, .icon = icon, .position = wgs84, .message = message};
  TheDesktop().Add<WaypointScreen>(std::move(title), waypoint);
}

WaypointSaveScreen::WaypointSaveScreen(const PendingWaypoint& waypoint)
    : WaypointEditPanel(TextId::EditWpt, waypoint, TextId::View) {}

void WaypointSaveScreen::Open(int slot) {
  if (const auto waypoint = PendingWaypoint::FromSlot(slot)) TheDesktop().Add<WaypointSaveScreen>(*waypoint);
}

bool WaypointSaveScreen::OnKey(Key key) {
  const bool leaves = key == Key::Escape || IsFunctionKey(key);
  return key == Key::Menu || (leaves && !ConfirmLeaving()) || WaypointEditPanel::OnKey(key);
}

bool WaypointSaveScreen::ConfirmLeaving() { return !HasChanged() || !AskToSave(TextId::EditWpt) || StoreWaypoint(); }

void WaypointSaveScreen::OnSecondButton() { MapObjectView::Open(Waypoint().name, Waypoint().position.latLon); }

}  // namespace plotvista
